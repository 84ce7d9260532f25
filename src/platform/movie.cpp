// platform/movie.cpp
#include "platform/movie.h"

#include <SDL.h>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "platform/files.h"
#include "platform/time.h"

namespace {

constexpr int kMostSide = 4096;
constexpr size_t kFramesAhead = 12;  // of packets, so that the sound between them is there in time
constexpr size_t kMostPackets = 1024;
constexpr int kSoundRate = 44100;
constexpr int kSoundChannels = 2;

template <auto Free>
struct FreeBy {
    template <class T>
    void operator()(T* object) const {
        Free(&object);
    }
};
using Packet = std::unique_ptr<AVPacket, FreeBy<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, FreeBy<av_frame_free>>;
using Codec = std::unique_ptr<AVCodecContext, FreeBy<avcodec_free_context>>;
using Container = std::unique_ptr<AVFormatContext, FreeBy<avformat_close_input>>;
using Resampler = std::unique_ptr<SwrContext, FreeBy<swr_free>>;

Container OpenContainer(const std::string& path) {
    // A film must not lead to other files, or out into the network.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    AVFormatContext* context = nullptr;
    const int result = avformat_open_input(&context, ("file:" + path).c_str(), nullptr, &options);
    av_dict_free(&options);
    Container container(result == 0 ? context : nullptr);
    if (container && avformat_find_stream_info(container.get(), nullptr) < 0) container.reset();
    return container;
}

struct Track {
    int stream = -1;
    Codec codec;

    explicit operator bool() const { return codec != nullptr; }
};

Track OpenTrack(AVFormatContext& container, AVMediaType type) {
    const AVCodec* decoder = nullptr;
    const int stream = av_find_best_stream(&container, type, -1, -1, &decoder, 0);
    if (stream < 0 || !decoder) return {};
    Track track = {stream, Codec(avcodec_alloc_context3(decoder))};
    if (avcodec_parameters_to_context(track.codec.get(), container.streams[stream]->codecpar) < 0 ||
        avcodec_open2(track.codec.get(), decoder, nullptr) < 0)
        return {};
    return track;
}

// The film's sound has a device of its own: the game's mixer does not run while it plays.
class FilmSound {
public:
    explicit FilmSound(int volume) : volume_(volume) {}
    bool Open(const AVCodecContext& codec) {
        if (codec.sample_rate <= 0) return false;
        AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO, source = {};
        if (codec.ch_layout.order == AV_CHANNEL_ORDER_UNSPEC) {
            av_channel_layout_default(&source, codec.ch_layout.nb_channels);
        } else {
            av_channel_layout_copy(&source, &codec.ch_layout);
        }
        SwrContext* context = nullptr;
        swr_alloc_set_opts2(&context, &stereo, AV_SAMPLE_FMT_S16, kSoundRate, &source, codec.sample_fmt,
                            codec.sample_rate, 0, nullptr);
        resampler_.reset(context);
        av_channel_layout_uninit(&source);
        if (!resampler_ || swr_init(resampler_.get()) < 0) return false;

        SDL_AudioSpec wanted = {};
        wanted.freq = kSoundRate;
        wanted.format = AUDIO_S16SYS;
        wanted.channels = kSoundChannels;
        wanted.samples = 1024;
        device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (device_ != 0) SDL_PauseAudioDevice(device_, 0);
        return device_ != 0;
    }
    ~FilmSound() {
        if (device_ != 0) SDL_CloseAudioDevice(device_);
    }

    void Play(const AVFrame& frame) {
        samples_.resize(size_t(swr_get_out_samples(resampler_.get(), frame.nb_samples)) * kSoundChannels);
        auto* out = reinterpret_cast<uint8_t*>(samples_.data());
        const int count = swr_convert(resampler_.get(), &out, samples_.size() / kSoundChannels,
                                      const_cast<const uint8_t**>(frame.extended_data), frame.nb_samples);
        for (int16_t& value : samples_) value = static_cast<int16_t>(value * volume_ / 255);
        if (count > 0) SDL_QueueAudio(device_, samples_.data(), count * kSoundChannels * sizeof(int16_t));
    }
    void Clear() { SDL_ClearQueuedAudio(device_); }
    void Pause(bool paused) { SDL_PauseAudioDevice(device_, paused); }

private:
    int volume_;
    SDL_AudioDeviceID device_ = 0;
    Resampler resampler_;
    std::vector<int16_t> samples_;
};

}  // namespace

struct PlMovie::Decoder {
    Container container;
    Track video, audio;
    std::unique_ptr<FilmSound> sound;
    SwsContext* scaler = nullptr;
    Frame frame{av_frame_alloc()};
    std::deque<Packet> waiting;  // of the pictures
    std::vector<uint32_t> pixels;
    PlSize size = {};
    int volume = 255;
    bool paused = false;
    uint32_t start = 0;  // pl_Ticks of its beginning; while it is paused, how far it has come
    double due = 0;      // milliseconds after that, of the decoded frame
    double frame_ms = 40;
    double first_ms = 0;
    bool has_frame = false;  // decoded, not shown yet
    bool at_end = false;     // of the file
    bool drained = false;

    ~Decoder() { sws_freeContext(scaler); }

    bool Open(const std::string& path) {
        container = OpenContainer(path);
        if (!container) return false;
        video = OpenTrack(*container, AVMEDIA_TYPE_VIDEO);
        if (!video) return false;
        AVStream& stream = *container->streams[video.stream];
        const AVRational pixel = av_guess_sample_aspect_ratio(container.get(), &stream, nullptr);  // 0 when unknown
        size = {video.codec->width, video.codec->height};
        if (pixel.num > 0) size.width = static_cast<int>(av_rescale(size.width, pixel.num, pixel.den));
        if (size.width <= 0 || size.height <= 0 || size.width > kMostSide || size.height > kMostSide) return false;
        pixels.resize(size_t(size.width) * size.height);
        if (stream.avg_frame_rate.num > 0) frame_ms = 1000 / av_q2d(stream.avg_frame_rate);
        if (stream.start_time != AV_NOPTS_VALUE) first_ms = 1000 * stream.start_time * av_q2d(stream.time_base);

        audio = OpenTrack(*container, AVMEDIA_TYPE_AUDIO);
        sound = std::make_unique<FilmSound>(volume);
        if (!audio || !sound->Open(*audio.codec)) sound.reset();
        start = pl_Ticks();
        return DecodeNext();
    }

    void PlaySound(const AVPacket& packet) {
        if (!sound || avcodec_send_packet(audio.codec.get(), &packet) < 0) return;
        const Frame heard(av_frame_alloc());
        while (avcodec_receive_frame(audio.codec.get(), heard.get()) == 0) sound->Play(*heard);
    }

    void ReadAhead() {
        for (size_t read = 0; !at_end && waiting.size() < kFramesAhead && read < kMostPackets; ++read) {
            Packet packet(av_packet_alloc());
            if (av_read_frame(container.get(), packet.get()) < 0) {
                at_end = true;
            } else if (packet->stream_index == video.stream) {
                waiting.push_back(std::move(packet));
            } else if (packet->stream_index == audio.stream) {
                PlaySound(*packet);
            }
        }
    }

    // Damaged frames are passed over. False at the end.
    bool DecodeNext() {
        has_frame = false;
        while (true) {
            const int result = avcodec_receive_frame(video.codec.get(), frame.get());
            if (result == 0) break;
            if (result != AVERROR(EAGAIN) || drained) return false;
            ReadAhead();
            if (waiting.empty()) {
                if (!at_end) return false;  // all sound, and no picture
                drained = true;
                avcodec_send_packet(video.codec.get(), nullptr);
            } else {
                avcodec_send_packet(video.codec.get(), waiting.front().get());
                waiting.pop_front();
            }
        }
        const int64_t stamp = frame->best_effort_timestamp;
        const double told = 1000 * stamp * av_q2d(container->streams[video.stream]->time_base) - first_ms;
        const double next = due + frame_ms;
        // A damaged stamp must not stop the film.
        due = stamp != AV_NOPTS_VALUE && told >= 0 && told < next + 1000 ? told : next;
        has_frame = true;
        return true;
    }

    void Convert() {
        scaler =
            sws_getCachedContext(scaler, frame->width, frame->height, static_cast<AVPixelFormat>(frame->format),
                                 size.width, size.height, AV_PIX_FMT_BGRA, SWS_BILINEAR, nullptr, nullptr, nullptr);
        if (!scaler) return;
        uint8_t* const rows[] = {reinterpret_cast<uint8_t*>(pixels.data())};
        const int pitch[] = {size.width * 4};
        sws_scale(scaler, frame->data, frame->linesize, 0, frame->height, rows, pitch);
    }
};

PlMovie::PlMovie(std::unique_ptr<Decoder> decoder) : decoder_(std::move(decoder)) {}
PlMovie::~PlMovie() = default;

std::unique_ptr<PlMovie> PlMovie::Open(std::string_view path, int volume) {
    av_log_set_level(AV_LOG_QUIET);
    const std::string file = pl_ResolvePath(path);
    if (!pl_FileInfo(file)) return nullptr;
    auto decoder = std::make_unique<Decoder>();
    decoder->volume = volume;
    if (!decoder->Open(file)) return nullptr;
    return std::unique_ptr<PlMovie>(new PlMovie(std::move(decoder)));
}

PlSize PlMovie::Size() const { return decoder_->size; }

PlMovie::Step PlMovie::Turn() {
    Decoder& film = *decoder_;
    if (film.paused) return kSameFrame;
    const double now = pl_Ticks() - film.start;
    if (!film.has_frame) return now < film.due + film.frame_ms ? kSameFrame : kEnded;
    if (now < film.due) return kSameFrame;
    const bool is_late = now > film.due + 4 * film.frame_ms;
    while (is_late && now > film.due + film.frame_ms && film.DecodeNext()) {
    }
    if (!film.has_frame) return kEnded;
    film.Convert();
    film.DecodeNext();
    return kNewFrame;
}

std::span<const uint32_t> PlMovie::Pixels() const { return decoder_->pixels; }

void PlMovie::Rewind() {
    Decoder& film = *decoder_;
    av_seek_frame(film.container.get(), -1, 0, AVSEEK_FLAG_BACKWARD);
    avcodec_flush_buffers(film.video.codec.get());
    if (film.audio) avcodec_flush_buffers(film.audio.codec.get());
    if (film.sound) film.sound->Clear();
    film.waiting.clear();
    film.at_end = film.drained = false;
    film.due = 0;
    film.start = pl_Ticks();
    film.DecodeNext();
}

void PlMovie::Pause(bool paused) {
    Decoder& film = *decoder_;
    if (std::exchange(film.paused, paused) == paused) return;
    film.start = pl_Ticks() - film.start;
    if (film.sound) film.sound->Pause(paused);
}
