/*
 * Writes packages that unpack themselves, runs them through the shell and checks what lands in the
 * target folder. One test covers password and contents, the other tries to leave the folder, first
 * by a name and then by a link.
 */
#include "transmit/self_extractor.h"

#include "../editor/command_line.h"
#include "core/path.h"

namespace {

using SelfExtractors = CommandLine;

TEST_F(SelfExtractors, WriteTheirFilesOut) {
  const OdString package = temporaryFolder() + L"plan.exe", folder = temporaryFolder() + L"unpacked";
  SelfExtractor maker;
  maker.add(L"plan.txt", "report");
  // The length is given because the bytes hold a null, at which the string would otherwise end.
  maker.add(L"Fonts\\own.shx", std::string("a\0b", 3));
  EXPECT_FALSE(maker.setPassword(L"Schlüssel"));
  ASSERT_TRUE(maker.setPassword(L"key"));
  ASSERT_TRUE(maker.write(package));
  // The password goes in through standard input. Output is dropped, so only the exit status tells
  // how it went.
  const auto run = [&](const std::string& password) {
    return std::system(
        ("echo " + password + " | '" + nativePath(package) + "' '" + nativePath(folder) + "' >/dev/null 2>&1").c_str());
  };
  // The wrong password comes first, while the folder doesn't exist yet: its absence afterwards
  // proves that nothing was unpacked.
  EXPECT_NE(run("kex"), 0);
  EXPECT_FALSE(pathExists(folder));
  ASSERT_EQ(run("key"), 0);
  std::string bytes;
  EXPECT_TRUE(readFile(folder + L"\\plan.txt", bytes));
  EXPECT_EQ(bytes, "report");
  EXPECT_TRUE(readFile(folder + L"\\Fonts\\own.shx", bytes));
  EXPECT_EQ(bytes.size(), 3u);
}

// Nothing is written outside the folder that the user names.
TEST_F(SelfExtractors, KeepToTheirFolder) {
  const OdString package = temporaryFolder() + L"bad.exe", folder = temporaryFolder() + L"inside";
  SelfExtractor maker;
  maker.add(L"..\\outside.txt", "x");
  ASSERT_TRUE(maker.write(package));
  EXPECT_NE(std::system(("'" + nativePath(package) + "' '" + nativePath(folder) + "' >/dev/null 2>&1").c_str()), 0);
  EXPECT_FALSE(pathExists(temporaryFolder() + L"outside.txt"));

  SelfExtractor other;
  other.add(L"plan.txt", "x");
  ASSERT_TRUE(other.write(package));
  const std::string inside = "'" + nativePath(folder) + "'";
  // The link points to outside.txt beside the folder. That file doesn't exist, so writing through
  // the link would create it.
  ASSERT_EQ(std::system(("mkdir -p " + inside + " && ln -s ../outside.txt " + inside + "/plan.txt").c_str()), 0);
  EXPECT_NE(std::system(("'" + nativePath(package) + "' " + inside + " >/dev/null 2>&1").c_str()), 0);
  EXPECT_FALSE(pathExists(temporaryFolder() + L"outside.txt"));
}

}  // namespace
