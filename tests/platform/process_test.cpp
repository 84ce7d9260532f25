// The process and its neighbours: other copies of the game, the browser, the timer's thread.
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>

#include "platform/instance.h"
#include "platform/program.h"
#include "platform/time.h"
#include "platform/timer.h"
#include "tests/support/scratch_folder.h"

namespace {

// A copy that stays until the test has ended, or until it is asked to come to the front.
pid_t StartCopy(int expected_number) {
    int ready[2];
    EXPECT_EQ(pipe(ready), 0);
    const pid_t test = getpid(), copy = fork();
    if (copy == 0) {
        const int number = pl_TakeInstance("GAME");
        close(ready[1]);
        while (!pl_WasAskedToRaise() && getppid() == test) pl_Sleep(1);
        _exit(number == expected_number ? 0 : 1);
    }
    close(ready[1]);
    char nothing;
    EXPECT_EQ(read(ready[0], &nothing, 1), 0);
    close(ready[0]);
    return copy;
}

int ExitCodeOf(pid_t child) {
    int status = -1;
    waitpid(child, &status, 0);
    return status;
}

TEST(Instances, TakeTheLowestFreeNumberAndCanBeCalledToTheFront) {
    const ScratchFolder folder;
    setenv("XDG_RUNTIME_DIR", ".", 1);
    pl_ReleaseInstance();
    const pid_t first = StartCopy(1), second = StartCopy(2);
    EXPECT_EQ(pl_TakeInstance("GAME"), 3);

    ASSERT_TRUE(pl_RaiseInstance("GAME", 1));
    EXPECT_EQ(ExitCodeOf(first), 0);
    EXPECT_FALSE(pl_RaiseInstance("GAME", 1));
    EXPECT_EQ(pl_TakeInstance("GAME"), 1);
    EXPECT_FALSE(pl_WasAskedToRaise());

    // A folder that others can write to proves nothing, and must not keep the game from starting.
    const std::string locks = "galesworn-" + std::to_string(geteuid());
    chmod(locks.c_str(), 0777);
    EXPECT_EQ(pl_TakeInstance("GAME"), 1);
    EXPECT_FALSE(pl_RaiseInstance("GAME", 2));
    chmod(locks.c_str(), 0700);

    ASSERT_TRUE(pl_RaiseInstance("GAME", 2));
    EXPECT_EQ(ExitCodeOf(second), 0);
}

TEST(WebAddress, OnlyWebPagesReachTheDesktopAndAsOneWord) {
    const ScratchFolder folder;
    const std::string script = "#!/bin/sh\nprintf '[%s]' \"$@\" >> opened\n";
    folder.Put("xdg-open", Bytes(script.begin(), script.end()));
    chmod("xdg-open", 0700);
    const std::string path = std::getenv("PATH");
    setenv("PATH", folder.Path().c_str(), 1);

    for (const char* refused : {"file:///etc/passwd", "update.sh", "--help", "http://", "http://a\nb", " http://a"}) {
        EXPECT_FALSE(pl_OpenWebAddress(refused)) << refused;
    }
    EXPECT_TRUE(pl_OpenWebAddress("HTTPS://host/a b;$(touch x)"));
    wait(nullptr);
    EXPECT_EQ(folder.Read("opened"), "[HTTPS://host/a b;$(touch x)]");
    setenv("PATH", path.c_str(), 1);
}

// The sound system is freed right after the timer is stopped.
TEST(Timer, KeepsItsPaceAndStoppingWaitsForTheRunningCall) {
    static std::atomic<int> begun, finished;
    const uint32_t start = pl_Ticks();
    pl_StartTimer(20, [] {
        ++begun;
        pl_Sleep(10);
        ++finished;
    });
    while (begun < 4) pl_Sleep(1);
    pl_StopTimer();
    EXPECT_GE(pl_Ticks() - start, 80u);
    const int calls = finished;
    EXPECT_EQ(begun, calls);
    pl_Sleep(50);
    EXPECT_EQ(begun, calls);
    pl_StopTimer();
}

}  // namespace
