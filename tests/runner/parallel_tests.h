// Runs tests in parallel in separate processes, so that a crash or hang only fails one test.
#pragma once
#include <functional>
#include <string>
#include <vector>

struct Test {
  std::string name, path;
  std::function<bool()> run;  // prints the reason and returns false on failure
};

struct TestOptions {
  std::vector<std::string> names;  // only run tests whose name or path contains one of these
  bool quick = false;              // skip tests with "slow" in their name
  std::string countsFile;          // file to which "PASSED FAILED" is appended
};
TestOptions testOptions(int count, char** arguments);

// Prints the output of failed tests. Returns the exit status for the program.
int runInParallel(const std::vector<Test>& tests, const TestOptions& options);
