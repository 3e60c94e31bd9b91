// Runs all transcripts in tests/. Loads the platform and the command module once, and forks a process for each test.
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "core/path.h"
#include "host/host_commands.h"
#include "host/loaded_module.h"
#include "module_reload.h"
#include "parallel_tests.h"
#include "services/command_aliases.h"
#include "transcript.h"

int main(int count, char** arguments) try {
  const TestOptions options = testOptions(count, arguments);
  std::vector<Test> tests;
  for (const auto& file : std::filesystem::recursive_directory_iterator("tests")) {
    const std::string path = file.path();
    if (!path.ends_with(".txt") || path.ends_with("CMakeLists.txt")) continue;
    tests.push_back({path, path, [path] { return runTranscript(path); }});
  }
  std::sort(tests.begin(), tests.end(), [](const Test& a, const Test& b) { return a.path < b.path; });
  addHostCommands();
  auto commands = std::make_unique<LoadedModule>(programFolder() + "/tolvex.vmx");
  loadCommandAliases();
  tests.push_back({"the module leaves nothing behind", "tests/app", [&] {
                     commands.reset();
                     return unloadsCompletely();
                   }});
  return runInParallel(tests, options);
} catch (const std::exception& error) {
  fprintf(stderr, "%s\n", error.what());
  return 1;
}
