// tools/menus/film_writer.cpp
#include "tools/menus/film_writer.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "tools/game_files.h"

namespace {

void Check(int result) {
    if (result < 0) throw std::runtime_error("the film cannot be encoded");
}

}  // namespace

struct FilmWriter::Encoder {
    AVFormatContext* container = nullptr;
    AVCodecContext* codec = nullptr;
    AVStream *video = nullptr, *audio = nullptr;
    SwsContext* scaler = nullptr;
    AVFrame* frame = av_frame_alloc();
    AVPacket* packet = av_packet_alloc();
    std::vector<int16_t> sound;
    int64_t pictures = 0;
    std::string file = std::filesystem::temp_directory_path() / ("film" + std::to_string(getpid()) + ".avi");

    ~Encoder() {
        sws_freeContext(scaler);
        av_frame_free(&frame);
        av_packet_free(&packet);
        avcodec_free_context(&codec);
        avformat_free_context(container);
        std::filesystem::remove(file);
    }

    void OpenVideo(int width, int height) {
        const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_MPEG4);
        if (!encoder) throw std::runtime_error("the machine's libraries have no encoder for films");
        codec = avcodec_alloc_context3(encoder);
        codec->width = width;
        codec->height = height;
        codec->pix_fmt = AV_PIX_FMT_YUV420P;
        codec->time_base = {1, kFilmRate};
        codec->bit_rate = 3'000'000;
        codec->gop_size = kFilmRate;
        codec->thread_count = 1;  // the same game from the same sources
        codec->flags |= AV_CODEC_FLAG_BITEXACT;
        Check(avcodec_open2(codec, encoder, nullptr));
        video = avformat_new_stream(container, nullptr);
        video->time_base = codec->time_base;
        video->avg_frame_rate = {kFilmRate, 1};
        Check(avcodec_parameters_from_context(video->codecpar, codec));

        frame->width = width;
        frame->height = height;
        frame->format = codec->pix_fmt;
        Check(av_frame_get_buffer(frame, 0));
        scaler = sws_getContext(width, height, AV_PIX_FMT_BGRA, width, height, codec->pix_fmt, SWS_BILINEAR, nullptr,
                                nullptr, nullptr);
    }

    void OpenAudio() {
        audio = avformat_new_stream(container, nullptr);
        audio->time_base = {1, kFilmSoundRate};
        AVCodecParameters& form = *audio->codecpar;
        form.codec_type = AVMEDIA_TYPE_AUDIO;
        form.codec_id = AV_CODEC_ID_PCM_S16LE;
        form.format = AV_SAMPLE_FMT_S16;
        form.sample_rate = kFilmSoundRate;
        form.ch_layout = AV_CHANNEL_LAYOUT_MONO;
        form.bits_per_coded_sample = 16;
        form.block_align = sizeof(int16_t);
        form.bit_rate = kFilmSoundRate * 16;
    }

    void WritePackets() {
        while (avcodec_receive_packet(codec, packet) == 0) {
            packet->stream_index = video->index;
            av_packet_rescale_ts(packet, codec->time_base, video->time_base);
            Check(av_interleaved_write_frame(container, packet));
        }
    }

    void WriteSound() {
        constexpr size_t kForOnePicture = kFilmSoundRate / kFilmRate;
        const size_t from = pictures * kForOnePicture;
        if (from >= sound.size()) return;
        const size_t count = std::min(kForOnePicture, sound.size() - from);
        Check(av_new_packet(packet, count * sizeof(int16_t)));
        std::copy_n(reinterpret_cast<const uint8_t*>(sound.data() + from), packet->size, packet->data);
        packet->stream_index = audio->index;
        packet->pts = packet->dts = from;
        packet->duration = count;
        av_packet_rescale_ts(packet, {1, kFilmSoundRate}, audio->time_base);
        Check(av_interleaved_write_frame(container, packet));
    }
};

FilmWriter::FilmWriter(int width, int height, const Signal& sound) : encoder_(std::make_unique<Encoder>()) {
    av_log_set_level(AV_LOG_ERROR);
    Encoder& film = *encoder_;
    Check(avformat_alloc_output_context2(&film.container, nullptr, "avi", nullptr));
    film.container->flags |= AVFMT_FLAG_BITEXACT;
    film.OpenVideo(width, height);
    film.OpenAudio();
    for (const float sample : sound) film.sound.push_back(std::clamp(sample, -1.0f, 1.0f) * 32767);
    Check(avio_open(&film.container->pb, film.file.c_str(), AVIO_FLAG_WRITE));
    Check(avformat_write_header(film.container, nullptr));
}

FilmWriter::~FilmWriter() = default;

void FilmWriter::Add(const Picture& picture) {
    Encoder& film = *encoder_;
    Check(av_frame_make_writable(film.frame));
    const uint8_t* const rows[] = {reinterpret_cast<const uint8_t*>(picture.cells.data())};
    const int pitch[] = {picture.width * 4};
    sws_scale(film.scaler, rows, pitch, 0, picture.height, film.frame->data, film.frame->linesize);
    film.frame->pts = film.pictures;
    film.WriteSound();
    ++film.pictures;
    Check(avcodec_send_frame(film.codec, film.frame));
    film.WritePackets();
}

Bytes FilmWriter::Finish() {
    Encoder& film = *encoder_;
    Check(avcodec_send_frame(film.codec, nullptr));
    film.WritePackets();
    Check(av_write_trailer(film.container));
    Check(avio_closep(&film.container->pb));
    return ReadWholeFile(film.file);
}
