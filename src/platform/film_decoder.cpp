// platform/film_decoder.cpp
//
// A shared library of its own, because it brings a hundred others with it: movie.cpp opens it with the first film, and
// a server never has one. All that it has of the program is SDL and the clock.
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

namespace {

constexpr int kMostSide = 4096;
constexpr size_t kFramesAhead = 12;  // of packets, so that the sound between them is there in time
constexpr size_t kMostPackets = 1024;
constexpr int kSoundRate = 44100;
constexpr int kSoundChannels = 2;

uint32_t (*g_ticks)() = nullptr;  // the program's pl_Ticks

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
        if (count > 0) SDL_QueueAudio(device_, samples_.data(), count * kSoundChannels * sizeof(int16_t));
    }
    void Clear() { SDL_ClearQueuedAudio(device_); }

private:
    SDL_AudioDeviceID device_ = 0;
    Resampler resampler_;
    std::vector<int16_t> samples_;
};

class Film final : public PlMovie {
public:
    ~Film() override { sws_freeContext(scaler_); }

    bool Open(const std::string& path) {
        container_ = OpenContainer(path);
        if (!container_) return false;
        video_ = OpenTrack(*container_, AVMEDIA_TYPE_VIDEO);
        if (!video_) return false;
        AVStream& stream = *container_->streams[video_.stream];
        const AVRational pixel = av_guess_sample_aspect_ratio(container_.get(), &stream, nullptr);  // 0 when unknown
        size_ = {video_.codec->width, video_.codec->height};
        if (pixel.num > 0) size_.width = static_cast<int>(av_rescale(size_.width, pixel.num, pixel.den));
        if (size_.width <= 0 || size_.height <= 0 || size_.width > kMostSide || size_.height > kMostSide) return false;
        pixels_.resize(size_t(size_.width) * size_.height);
        if (stream.avg_frame_rate.num > 0) frame_ms_ = 1000 / av_q2d(stream.avg_frame_rate);
        if (stream.start_time != AV_NOPTS_VALUE) first_ms_ = 1000 * stream.start_time * av_q2d(stream.time_base);

        audio_ = OpenTrack(*container_, AVMEDIA_TYPE_AUDIO);
        sound_ = std::make_unique<FilmSound>();
        if (!audio_ || !sound_->Open(*audio_.codec)) sound_.reset();
        start_ = g_ticks();
        return DecodeNext();
    }

    PlSize Size() const override { return size_; }

    Step Turn() override {
        const double now = g_ticks() - start_;
        if (!has_frame_) return now < due_ + frame_ms_ ? kSameFrame : kEnded;
        if (now < due_) return kSameFrame;
        const bool is_late = now > due_ + 4 * frame_ms_;
        while (is_late && now > due_ + frame_ms_ && DecodeNext()) {
        }
        if (!has_frame_) return kEnded;
        Convert();
        DecodeNext();
        return kNewFrame;
    }

    std::span<const uint32_t> Pixels() const override { return pixels_; }

    void Rewind() override {
        av_seek_frame(container_.get(), -1, 0, AVSEEK_FLAG_BACKWARD);
        avcodec_flush_buffers(video_.codec.get());
        if (audio_) avcodec_flush_buffers(audio_.codec.get());
        if (sound_) sound_->Clear();
        waiting_.clear();
        at_end_ = drained_ = false;
        due_ = 0;
        start_ = g_ticks();
        DecodeNext();
    }

private:
    void PlaySound(const AVPacket& packet) {
        if (!sound_ || avcodec_send_packet(audio_.codec.get(), &packet) < 0) return;
        const Frame heard(av_frame_alloc());
        while (avcodec_receive_frame(audio_.codec.get(), heard.get()) == 0) sound_->Play(*heard);
    }

    void ReadAhead() {
        for (size_t read = 0; !at_end_ && waiting_.size() < kFramesAhead && read < kMostPackets; ++read) {
            Packet packet(av_packet_alloc());
            if (av_read_frame(container_.get(), packet.get()) < 0) {
                at_end_ = true;
            } else if (packet->stream_index == video_.stream) {
                waiting_.push_back(std::move(packet));
            } else if (packet->stream_index == audio_.stream) {
                PlaySound(*packet);
            }
        }
    }

    // Damaged frames are passed over. False at the end.
    bool DecodeNext() {
        has_frame_ = false;
        while (true) {
            const int result = avcodec_receive_frame(video_.codec.get(), frame_.get());
            if (result == 0) break;
            if (result != AVERROR(EAGAIN) || drained_) return false;
            ReadAhead();
            if (waiting_.empty()) {
                if (!at_end_) return false;  // all sound, and no picture
                drained_ = true;
                avcodec_send_packet(video_.codec.get(), nullptr);
            } else {
                avcodec_send_packet(video_.codec.get(), waiting_.front().get());
                waiting_.pop_front();
            }
        }
        const int64_t stamp = frame_->best_effort_timestamp;
        const double told = 1000 * stamp * av_q2d(container_->streams[video_.stream]->time_base) - first_ms_;
        const double next = due_ + frame_ms_;
        // A damaged stamp must not stop the film.
        due_ = stamp != AV_NOPTS_VALUE && told >= 0 && told < next + 1000 ? told : next;
        has_frame_ = true;
        return true;
    }

    void Convert() {
        scaler_ =
            sws_getCachedContext(scaler_, frame_->width, frame_->height, static_cast<AVPixelFormat>(frame_->format),
                                 size_.width, size_.height, AV_PIX_FMT_BGRA, SWS_BILINEAR, nullptr, nullptr, nullptr);
        if (!scaler_) return;
        uint8_t* const rows[] = {reinterpret_cast<uint8_t*>(pixels_.data())};
        const int pitch[] = {size_.width * 4};
        sws_scale(scaler_, frame_->data, frame_->linesize, 0, frame_->height, rows, pitch);
    }

    Container container_;
    Track video_, audio_;
    std::unique_ptr<FilmSound> sound_;
    SwsContext* scaler_ = nullptr;
    Frame frame_{av_frame_alloc()};
    std::deque<Packet> waiting_;  // of the pictures
    std::vector<uint32_t> pixels_;
    PlSize size_ = {};
    uint32_t start_ = 0;  // pl_Ticks of its beginning
    double due_ = 0;      // milliseconds after that, of the decoded frame
    double frame_ms_ = 40;
    double first_ms_ = 0;
    bool has_frame_ = false;  // decoded, not shown yet
    bool at_end_ = false;     // of the file
    bool drained_ = false;
};

}  // namespace

extern "C" PlMovie* film_Open(const char* file, uint32_t (*ticks)()) {
    g_ticks = ticks;
    av_log_set_level(AV_LOG_QUIET);
    auto film = std::make_unique<Film>();
    return film->Open(file) ? film.release() : nullptr;
}
