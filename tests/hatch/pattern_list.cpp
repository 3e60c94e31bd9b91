#include "hatch/pattern_list.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "core/write_file.h"
#include "database/database.h"
#include "editor/output.h"
#include "graphics/hatch_pattern.h"
#include "services/folders.h"

namespace {

struct PatternList : testing::Test {
  const OdString own = joinPath(kvutGetAppDataDir(), L"Own"), second = joinPath(kvutGetAppDataDir(), L"Second");
  CKvPatternEnum list;
  OdString printed;

  void SetUp() override {
    ASSERT_TRUE(createFolder(own) && createFolder(second));
    showCommandLine([this](const OdString& text) { printed += text; });
  }
  void TearDown() override {
    kvedSetEnv(L"TARN", L"");
    showCommandLine(nullptr);
  }
};

}  // namespace

TEST_F(PatternList, ReadsHeadersWithDescriptions) {
  const OdString path = joinPath(own, L"mine.pat");
  for (const char* file : {"; remark\r\n*ABC, Brick, red\r\n0,0,0,0,1\r\n*bare\r\n*DEF,\r\n",
                           "*ABC, Brick, red\n0,0,0,0,1\n*bare\n*DEF,"}) {
    ASSERT_TRUE(writeFile(path, file));
    list.clear();
    ASSERT_TRUE(list.readPatternFile(path, CKvPatternEnum::kStandard));
    ASSERT_EQ(list.standard().size(), 3u);
    EXPECT_EQ(list.standard()[0].name, L"ABC");
    EXPECT_EQ(list.standard()[0].description, L" Brick, red");
  }
  EXPECT_FALSE(list.readPatternFile(joinPath(own, L"missing.pat"), CKvPatternEnum::kStandard));
  for (const wchar_t* name : {L"abc", L"*ABC", L"_ABC", L"_*ABC", L"*_ABC"}) {
    EXPECT_TRUE(CKvPatternEnum::hasPattern(list.standard(), name)) << utf8(name);
  }
  for (const wchar_t* name : {L"", L"ABC ", L"**ABC", L"AB"}) {
    EXPECT_FALSE(CKvPatternEnum::hasPattern(list.standard(), name)) << utf8(name);
  }
}

TEST_F(PatternList, ListsByName) {
  list.addPattern(L"ABC, Brick", CKvPatternEnum::kStandard);
  list.addPattern(L"XYZ,Stone", CKvPatternEnum::kStandard);
  list.addPattern(L"ADD,Own", CKvPatternEnum::kAdditional);
  EXPECT_EQ(list.listPatterns(L"a*"), RTNORM);
  EXPECT_EQ(printed, L"\nABC             -  Brick\nADD             - Own");
  EXPECT_EQ(list.listPatterns(L"AD"), RTERROR);
  EXPECT_NE(printed.find(L"No matching pattern"), printed.npos);
  printed.clear();
  EXPECT_EQ(list.listPatterns(), RTNORM);
  EXPECT_EQ(printed, L"\nABC             -  Brick\nXYZ             - Stone\nADD             - Own");
}

TEST_F(PatternList, ListsThePatternsOfTheUser) {
  ASSERT_TRUE(writeFile(joinPath(own, L"tarnusr.pat"), "*mine,Own\r\n0,0,0,0,1\r\n"));
  kvedSetEnv(L"TARN", own);
  list.loadAllPatterns();
  EXPECT_EQ(list.listPatterns(L"mine"), RTNORM);
  EXPECT_EQ(printed, L"\nmine            - Own");
  removeFile(joinPath(own, L"tarnusr.pat"));
}

TEST_F(PatternList, ReadsTheFilesOfTheSupportFolders) {
  ASSERT_TRUE(writeFile(joinPath(own, L"one.pat"), "*first,0\r\n  *one\r\n*two,2\r\n0,0,0,0,1\r\n*ANSI31,own\r\n"));
  ASSERT_TRUE(writeFile(joinPath(own, L"one.txt"), "*no,0\r\n"));
  ASSERT_TRUE(writeFile(joinPath(second, L"three.pat"), "*three,3\r\n"));
  ASSERT_TRUE(writeFile(joinPath(second, L"one.pat"), "*ONE,again\r\n"));
  kvedSetEnv(L"TARN", own + L";" + second);
  list.loadAllPatterns();
  EXPECT_TRUE(CKvPatternEnum::hasPattern(list.standard(), L"ANSI31"));
  EXPECT_FALSE(CKvPatternEnum::hasPattern(list.standard(), L"one"));
  std::vector<OdString> names;
  for (const SiglePattern& pattern : list.additional()) names.push_back(pattern.name);
  EXPECT_EQ(names, (std::vector<OdString>{L"first", L"one", L"two", L"three"}));
  EXPECT_EQ(list.additional()[1].file, joinPath(own, L"one.pat"));
  EXPECT_TRUE(findHatchPattern(L"two", true));

  kvedSetEnv(L"TARN", own + L";;" + second);  // an empty entry ends the list
  std::vector<OdString> folders;
  EXPECT_TRUE(getSupportFolders(folders));
  EXPECT_EQ(folders, std::vector<OdString>{own + L"\\"});
}
