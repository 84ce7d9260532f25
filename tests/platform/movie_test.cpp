// The sample game's film plays to its end in its own time, and a damaged one ends instead of hanging the game.
#include "platform/movie.h"

#include <gtest/gtest.h>

#include "platform/time.h"
#include "tests/support/scratch_folder.h"

namespace {

uint32_t g_now = 1000;
constexpr PlClock kClock = {[] { return g_now; }, [](uint32_t ms) { g_now += ms; }};

struct OwnClock {
    OwnClock() {
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        pl_SetClock(&kClock);
    }
    ~OwnClock() { pl_SetClock(nullptr); }
};

// The milliseconds that the film takes; it is stopped after a minute.
uint32_t Length(PlMovie& film) {
    const uint32_t start = g_now;
    while (film.Turn() != PlMovie::kEnded && g_now - start < 60'000) g_now += 20;
    return g_now - start;
}

TEST(Movie, PlaysInItsOwnTimeAndAgainAfterRewinding) {
    const OwnClock clock;
    const SampleGame game;
    const auto film = PlMovie::Open("PROLOG.BIK");
    ASSERT_TRUE(film);
    EXPECT_EQ(film->Pixels().size(), size_t(film->Size().width) * film->Size().height);
    EXPECT_NEAR(Length(*film), 9000, 100);
    film->Rewind();
    EXPECT_NEAR(Length(*film), 9000, 100);
}

TEST(Movie, ADamagedFileIsNoFilmOrAShorterOne) {
    const OwnClock clock;
    const SampleGame game;
    const std::string good = game.Read("prolog.bik");
    EXPECT_FALSE(PlMovie::Open("missing.bik"));
    game.PutText("text.bik", "no film");
    EXPECT_FALSE(PlMovie::Open("text.bik"));
    for (const size_t length : {size_t{100}, size_t{5000}, good.size() / 3}) {
        game.Put("cut.bik", AsBytes(good.substr(0, length)));
        const auto film = PlMovie::Open("cut.bik");
        EXPECT_TRUE(!film || Length(*film) < 60'000);
    }
    for (size_t place = 0; place < 6000; place += 251) {
        std::string garbled = good.substr(0, 200'000);
        garbled[place] = static_cast<char>(garbled[place] ^ 0x5A);
        game.Put("garbled.bik", AsBytes(garbled));
        const auto film = PlMovie::Open("garbled.bik");
        EXPECT_TRUE(!film || Length(*film) < 60'000);
    }
}

}  // namespace
