// tests/support/main.cpp
//
// Each suite has a process of its own, and so has each play, since the program can start only once in one. It is a copy
// of this one, which has loaded 160 libraries already.
//
//     tests_weapons --gtest_filter='Rounds.*'
//     tests_weapons --write_ctest=FILE LABEL     the list of those processes for ctest
#include <fnmatch.h>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "platform/program.h"
#include "tests/support/play.h"
#include "tests/support/reset_game.h"

namespace {

std::string NameOf(const testing::TestInfo& test) { return std::string(test.test_suite_name()) + '.' + test.name(); }

bool MatchesAny(const std::string& patterns, const std::string& name) {
    std::istringstream in(patterns);
    for (std::string pattern; std::getline(in, pattern, ':');) {
        if (fnmatch(pattern.c_str(), name.c_str(), 0) == 0) return true;
    }
    return false;
}

// By the filter, whose part behind a dash says what not to run.
std::vector<const testing::TestInfo*> ChosenTests() {
    const std::string filter = testing::GTEST_FLAG(filter);
    const size_t dash = filter.find('-');
    const std::string wanted = dash == 0 ? "*" : filter.substr(0, dash);
    const std::string unwanted = dash == std::string::npos ? "" : filter.substr(dash + 1);
    std::vector<const testing::TestInfo*> tests;
    const testing::UnitTest& all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i) {
        const testing::TestSuite& suite = *all.GetTestSuite(i);
        for (int j = 0; j < suite.total_test_count(); ++j) {
            const testing::TestInfo& test = *suite.GetTestInfo(j);
            const std::string name = NameOf(test);
            const bool disabled = name.find("DISABLED_") != std::string::npos;
            if (disabled && !testing::GTEST_FLAG(also_run_disabled_tests)) continue;
            if (MatchesAny(wanted, name) && !MatchesAny(unwanted, name)) tests.push_back(&test);
        }
    }
    return tests;
}

// As a suite of so many tests. On a fresh clone, the longest should not begin last.
constexpr size_t kCostOfAPlay = 8;

struct EachTest : testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { alarm(kMostSecondsOfATest); }
    void OnTestEnd(const testing::TestInfo&) override { ResetGame(); }
};

// What runs in one process.
struct Group {
    std::string name, all;  // the second is the filter that chooses all of them
    std::vector<std::string> tests;
};

std::vector<Group> Groups() {
    std::set<std::string> suites_of_plays;
    for (const std::string& play : Plays()) suites_of_plays.insert(play.substr(0, play.find('.')));
    std::vector<Group> groups;
    for (const testing::TestInfo* test : ChosenTests()) {
        const std::string suite = test->test_suite_name(), name = NameOf(*test);
        if (suites_of_plays.contains(suite)) {
            groups.push_back({name, name, {name}});
        } else {
            if (groups.empty() || groups.back().name != suite) groups.push_back({suite, suite + ".*"});
            groups.back().tests.push_back(name);
        }
    }
    return groups;
}

bool PassesInACopy(const Group& group) {
    std::fflush(nullptr);
    const pid_t copy = fork();
    if (copy == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        std::string filter;
        for (const std::string& test : group.tests) filter += test + ':';
        testing::GTEST_FLAG(filter) = filter;
        std::exit(RUN_ALL_TESTS());
    }
    int status = -1;
    waitpid(copy, &status, 0);
    if (WIFSIGNALED(status)) std::printf("%s: ended by \"%s\"\n", group.name.c_str(), strsignal(WTERMSIG(status)));
    return status == 0;
}

int RunInCopies(const std::vector<Group>& groups) {
    std::vector<std::string> failed;
    for (const Group& group : groups) {
        if (!PassesInACopy(group)) failed.push_back(group.name);
    }
    std::printf("%zu of %zu processes have passed\n", groups.size() - failed.size(), groups.size());
    for (const std::string& name : failed) std::printf("[  FAILED  ] %s\n", name.c_str());
    return !failed.empty();
}

int WriteListForCtest(const std::string& file, const std::string& program, const std::string& label) {
    std::ofstream out(file);
    for (const Group& group : Groups()) {
        const size_t cost = Plays().contains(group.name) ? kCostOfAPlay : group.tests.size();
        const std::string name = label + '/' + group.name;  // the optimised program's differ from the sanitised one's
        out << "add_test(\"" << name << "\" \"" << program << "\" \"--gtest_filter=" << group.all << "\")\n"
            << "set_tests_properties(\"" << name << "\" PROPERTIES LABELS " << label << " COST " << cost << ")\n";
    }
    return !out.flush();
}

}  // namespace

int main(int count, char** words) {
    testing::InitGoogleTest(&count, words);
    constexpr std::string_view kWriteList = "--write_ctest=";
    if (count == 3 && std::string_view(words[1]).starts_with(kWriteList))
        return WriteListForCtest(words[1] + kWriteList.size(), pl_ProgramPath(), words[2]);

    testing::UnitTest::GetInstance()->listeners().Append(new EachTest);
    const std::vector<Group> groups = Groups();
    return groups.size() > 1 && !testing::GTEST_FLAG(list_tests) ? RunInCopies(groups) : RUN_ALL_TESTS();
}
