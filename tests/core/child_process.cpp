#include "core/child_process.h"

#include <gtest/gtest.h>

#include "runner/memory_limit.h"

namespace {

TEST(ChildProcess, ACrashOrAProgramWithoutEndHarmsNobody) {
  const struct {
    const char* script;
    int exitCode;
    std::string text;
    double seconds = 30;  // whoever ends by itself may find a busy machine
  } cases[] = {{"cat; exit 2", 2, "secret"},
               {"printf half; kill -SEGV $$", -1, "half"},
               {"printf half; sleep 60", -1, "half", 1},
               {"exec >&-; sleep 60", -1, "", 1},  // says nothing more, but stays
               {"head -c 300000 /dev/zero", 0, std::string(300000, '\0')}};
  for (const auto& test : cases) {
    const ProgramAnswer answer = runProgram({"/bin/sh", "-c", test.script}, "secret", test.seconds);
    EXPECT_EQ(answer.exitCode, test.exitCode) << test.script;
    EXPECT_EQ(answer.text, test.text) << test.script;
  }
  EXPECT_LT(runProgram({"/no/such/program"}, "secret", 0.5).exitCode, 0);
}

// What a file of a stranger becomes there may be a thousand times as large.
TEST(ChildProcess, WhoWritesWithoutEndFillsNoMemory) {
  const MemoryLimit memory(300'000'000);
  EXPECT_LT(runProgram({"/usr/bin/yes"}, {}, 60).exitCode, 0);
}

}  // namespace
