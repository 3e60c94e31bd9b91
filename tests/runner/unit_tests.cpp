#include <gtest/gtest.h>

#include "parallel_tests.h"
#include "windows/cwnd.h"

int main(int count, char** arguments) {
  for (const char* desktop : {"DISPLAY", "WAYLAND_DISPLAY"}) unsetenv(desktop);  // prevents tests from opening windows
  testing::InitGoogleTest(&count, arguments);
  testing::GTEST_FLAG(brief) = true;
  std::vector<Test> tests;
  const testing::UnitTest& all = *testing::UnitTest::GetInstance();
  for (int s = 0; s < all.total_test_suite_count(); ++s) {
    const testing::TestSuite& suite = *all.GetTestSuite(s);
    for (int t = 0; t < suite.total_test_count(); ++t) {
      const testing::TestInfo& test = *suite.GetTestInfo(t);
      const std::string name = std::string(suite.name()) + "." + test.name();
      // May be the path of another checkout because of the compiler cache, so only use the part after /tests/.
      const std::string file = test.file();
      tests.push_back({name, file.substr(file.rfind("/tests/") + 1), [name] {
                         testing::GTEST_FLAG(filter) = name;
                         const bool passed = RUN_ALL_TESTS() == 0;
                         for (const OdString& fault : missingControls()) printf("  %s.\n", utf8(fault).c_str());
                         return passed && missingControls().empty();
                       }});
    }
  }
  return runInParallel(tests, testOptions(count, arguments));
}
