/*
 * Forks one child for each wanted test and keeps no more of them than the machine has hardware
 * threads. A child writes its output to a memory file shared with the parent and ends with status
 * 0 or 1. The parent waits for ended children, prints the output of the failed ones and removes
 * their folders. A map from process id to test links the result of wait() to the test it belongs
 * to.
 */
#include "parallel_tests.h"

#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <thread>

constexpr unsigned longestSeconds = 300;  // a generous limit, as the machine may be busy

// Only available in sanitizer builds. Prints the leaks.
extern "C" int __lsan_do_recoverable_leak_check() __attribute__((weak));
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }
// The weak symbol is null unless a leak checker is linked in, so it has to be tested before the
// call.
static bool leaksMemory() { return __lsan_do_recoverable_leak_check && __lsan_do_recoverable_leak_check(); }

namespace {

struct Running {
  const Test* test;
  int output;
  std::string folder;  // temporary working folder
};

std::string lowerCase(std::string text) {
  for (char& c : text) c = char(tolower(static_cast<unsigned char>(c)));
  return text;
}

bool isWanted(const Test& test, const TestOptions& options) {
  // Path and name are searched together and in lower case, so "slow" also counts in the path.
  const std::string name = lowerCase(test.path + " " + test.name);
  if (options.quick && name.find("slow") != std::string::npos) return false;
  if (options.names.empty()) return true;
  for (const std::string& part : options.names) {
    if (name.find(lowerCase(part)) != std::string::npos) return true;
  }
  return false;
}

std::pair<pid_t, Running> start(const Test& test) {
  const int output = memfd_create("output", 0);
  std::string folder = (std::filesystem::temp_directory_path() / "cad-test-XXXXXX").string();
  // mkdtemp() fills in the X letters in place. If it fails, the empty name makes the child keep
  // its TMPDIR and finish() delete nothing.
  if (!mkdtemp(folder.data())) folder.clear();
  // Text still buffered here would be copied by the fork and also appear in the output of the
  // test.
  fflush(nullptr);
  const pid_t process = fork();
  if (process) return {process, {&test, output, folder}};
  if (!folder.empty()) setenv("TMPDIR", folder.c_str(), 1);

  dup2(output, 1);
  dup2(output, 2);
  // SIGALRM ends the child, which finish() reports as taking too long.
  alarm(longestSeconds);
  const bool passed = test.run() && !leaksMemory();
  fflush(nullptr);
  // Skips the exit handlers and static destructors copied from the parent, and therefore needs the
  // flush before it.
  _exit(passed ? 0 : 1);
}

std::string textOf(int file) {
  std::string text(size_t(lseek(file, 0, SEEK_END)), '\0');
  if (pread(file, text.data(), text.size(), 0) < 0) text.clear();
  return text;
}

// Returns whether the test passed.
bool finish(const Running& running, int status) {
  const bool passed = WIFEXITED(status) && !WEXITSTATUS(status);
  if (!passed) {
    printf("FAILED %s\n%s", running.test->name.c_str(), textOf(running.output).c_str());
    if (WIFSIGNALED(status)) {
      const int signal = WTERMSIG(status);
      printf("  %s\n", signal == SIGALRM ? "It took too long." : strsignal(signal));
    }
  }
  close(running.output);
  std::error_code ignored;
  if (!running.folder.empty()) std::filesystem::remove_all(running.folder, ignored);
  return passed;
}

}  // namespace

TestOptions testOptions(int count, char** arguments) {
  TestOptions options;
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    if (argument == "--quick") {
      options.quick = true;
    } else if (argument == "--counts" && i + 1 < count) {
      options.countsFile = arguments[++i];
    } else {
      options.names.push_back(argument);
    }
  }
  return options;
}

int runInParallel(const std::vector<Test>& tests, const TestOptions& options) {
  // hardware_concurrency() can return 0 when the number is unknown, and then one test runs at a
  // time.
  const size_t most = std::max(1u, std::thread::hardware_concurrency());
  std::map<pid_t, Running> running;
  int passed = 0, failed = 0;
  auto waitForOne = [&] {
    int status = 0;
    const pid_t process = wait(&status);
    auto at = running.find(process);
    if (at == running.end()) return;
    finish(at->second, status) ? ++passed : ++failed;
    running.erase(at);
  };
  for (const Test& test : tests) {
    if (!isWanted(test, options)) continue;
    while (running.size() >= most) waitForOne();
    running.insert(start(test));
  }
  while (!running.empty()) waitForOne();
  if (!options.countsFile.empty()) std::ofstream(options.countsFile, std::ios::app) << passed << ' ' << failed << '\n';
  return failed ? 1 : 0;
}
