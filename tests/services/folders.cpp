#include "services/folders.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "core/write_file.h"

namespace {

TEST(Folders, FilesAreFoundInOrder) {
  const OdString support = joinPath(kvutGetAppDataDir(), L"Support"), late = joinPath(kvutGetAppDataDir(), L"Late");
  ASSERT_TRUE(createFolder(support) && createFolder(late));
  ASSERT_TRUE(writeFile(support + L"\\walls.lin", "1") && writeFile(late + L"\\Walls.lin", "2"));
  ASSERT_TRUE(writeFile(late + L"\\doors.lin", "3"));
  kvedSetEnv(L"TARN", support + L";" + late);
  OdString path;
  EXPECT_EQ(kvedFindFile(L"WALLS.LIN", path), RTNORM);
  EXPECT_TRUE(isSamePath(path, support + L"\\walls.lin"));
  EXPECT_EQ(kvedFindFile(L"doors.lin", path), RTNORM);
  EXPECT_EQ(kvedFindFile(L"windows.lin", path), RTERROR);
  EXPECT_EQ(path, L"");
  EXPECT_EQ(kvedGetEnv(L"maxarray", path), RTNORM);
  EXPECT_EQ(path, L"100000");
  EXPECT_EQ(kvedGetEnv(L"NoSuchThing", path), RTERROR);
}

TEST(Folders, TypedNamesAreMadeWhole) {
  const OdString folder = kvutGetAppDataDir();
  struct Case {
    const wchar_t *typed, *file;
  };
  for (const Case& c : {Case{L" plan ", L"plan.dxf"},
                        {L"plan.DWG", L"plan.DWG"},
                        {L"plan.v2", L"plan.v2.dxf"},
                        {L"sub\\plan", nullptr},
                        {L"a?b", nullptr},
                        {L"", nullptr}}) {
    OdString path, message;
    const auto check = lmutads::KvEdCheckFileName(c.typed, path, message, {L".dwg", L".dxf"}, L".dxf", folder);
    EXPECT_EQ(check == FileNameCheck::kUsable, c.file != nullptr) << utf8(c.typed);
    if (c.file)
      EXPECT_TRUE(isSamePath(path, joinPath(folder, c.file))) << utf8(path);
    else
      EXPECT_NE(message, L"");
  }
}

}  // namespace
