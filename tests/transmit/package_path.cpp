/*
 * Checks how the name of a new package steps around files that are already there.
 */
#include "core/write_file.h"
#include "transmit/package.h"

#include "core/path.h"
#include "core/temporary_folder.h"

TEST(PackagePath, NeverReplacesAnOlderPackageThatIsToStay) {
  const TemporaryFolder folder(L"path");
  TransmittalSetup setup;
  setup.folder = folder.path();
  setup.file = L"plan09.zip";
  setup.fileAction = PackageSetup::kAddNumber;
  const struct {
    bool continuesNumber;
    const wchar_t *there, *next;
  } cases[] = {{false, L"plan09.zip", L"plan09 1.zip"},
               {false, L"plan09 1.zip", L"plan09 2.zip"},
               {true, L"plan10.zip", L"plan11.zip"}};
  // Files of earlier rows stay in the folder: the second row finds plan09.zip and plan09 1.zip and
  // so arrives at 2. In the third row the number in the name itself counts on, from 09 past 10 to
  // 11.
  for (const auto& one : cases) {
    ASSERT_TRUE(writeFile(joinPath(folder.path(), one.there), "old"));
    PackagePath path;
    ASSERT_TRUE(choosePackagePath(setup, L"C:\\plans\\a.dwg", path, {.continuesNumber = one.continuesNumber}));
    EXPECT_EQ(fileName(path.path), one.next);
    EXPECT_TRUE(path.isRenamed);
  }
}
