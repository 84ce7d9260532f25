// What the game costs on the processor. Times differ from machine to machine, so each is held against plain work that
// is done right beside it: whatever else the machine does meets both alike.
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "tests/support/battle.h"
#include "tests/support/processor_time.h"

namespace {

// Steps from place to place in more memory than the nearest caches hold, with a little arithmetic at each: as the game
// does with its objects.
class PlainWork {
public:
    PlainWork() : next_(1 << 18) {
        std::iota(next_.begin(), next_.end(), 0u);
        std::shuffle(next_.begin(), next_.end(), std::minstd_rand());
    }

    void Do() {
        float sum = 0;
        for (int step = 0; step < 50'000; ++step) {
            place_ = next_[(place_ + step) % next_.size()];
            sum += std::sqrt(static_cast<float>(place_));
        }
        sum_ = sum;
    }

private:
    std::vector<uint32_t> next_;
    uint32_t place_ = 0;
    volatile float sum_ = 0;  // so that it is worked out
};

double ProcessorTimeOf(auto work) {
    const double start = CpuMilliseconds(CLOCK_THREAD_CPUTIME_ID);
    work();
    return CpuMilliseconds(CLOCK_THREAD_CPUTIME_ID) - start;
}

}  // namespace

// In plain works. On a busy machine a tick has taken 1.1 to 1.5 of them, and a frame 1.3 to 1.9. Who makes either
// dearer for good reason says so, and raises its figure.
PLAY(Cost, NeitherATickNorAFrameOfAFullBattleHasDoubled) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizers cost more than the game";
#endif
    constexpr double kMostForATick = 2, kMostForAFrame = 2.5;
    Battle battle({});
    PlainWork work;
    std::vector<double> ticks, frames;
    for (int i = 0; i < 500; ++i) {
        battle.Prepare();
        const double plain = ProcessorTimeOf([&] { work.Do(); });
        ticks.push_back(ProcessorTimeOf([&] { battle.Tick(); }) / plain);
        frames.push_back(ProcessorTimeOf([&] { battle.Draw(); }) / plain);
    }
    std::printf("a tick %.2f, a frame %.2f plain works\n", MedianOf(ticks), MedianOf(frames));
    EXPECT_LT(MedianOf(ticks), kMostForATick);
    EXPECT_LT(MedianOf(frames), kMostForAFrame);
}
