#include "windows/job_dialog.h"

#include <stdexcept>
#include <thread>

#include "../editor/command_line.h"

using Jobs = CommandLine;

TEST_F(Jobs, RunAsideAndReachTheMainThread) {
  const std::thread::id here = std::this_thread::get_id();
  std::thread::id aside, onMain;
  EXPECT_TRUE(runJob(L"Packing", [&](Job& job) {
    aside = std::this_thread::get_id();
    for (size_t i = 0; i < 1000; ++i) EXPECT_TRUE(job.report(i, 1000, L"part"));
    job.onMain([&] { onMain = std::this_thread::get_id(); });
  }));
  EXPECT_NE(aside, here);
  EXPECT_EQ(onMain, here);
}

TEST_F(Jobs, PassOnWhatTheyThrow) {
  EXPECT_THROW(runJob(L"Packing", [](Job&) { throw std::runtime_error("no room"); }), std::runtime_error);
}
