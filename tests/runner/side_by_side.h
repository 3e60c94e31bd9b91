// Runs tests in processes of their own, as many at once as the machine has cores: a crash or a hang fails one test.
#pragma once
#include <functional>
#include <string>
#include <vector>

struct Test {
  std::string name, path;
  std::function<bool()> run;  // false: it failed, and has printed why
};

struct TestOptions {
  std::vector<std::string> names;  // only tests with one of these in their name or path
  bool quick = false;              // leaves out those with "slow" in it
  std::string countsFile;          // gets "PASSED FAILED" as another line
};
TestOptions testOptions(int count, char** arguments);

// Prints the output of the failed ones. The result is the exit status of the program.
int runSideBySide(const std::vector<Test>& tests, const TestOptions& options);
