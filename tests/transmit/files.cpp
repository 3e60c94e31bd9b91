/*
 * Builds twenty levels of small DXF drawings that refer to one another, adds one from the top and
 * checks that each file reached is listed once. The same drawings then show that unchecking one
 * takes along what it needs only if no other checked drawing needs it.
 */
#include "transmit/files.h"

#include <filesystem>

#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "transmit/package.h"

// Each of two drawings shows both of the next level: half a million ways lead to the last ones.
TEST(PackageFiles, ReadsEachDrawingOnceWhateverWaysLeadToIt) {
  const TemporaryFolder folder(L"ways");
  constexpr int levels = 20;
  for (int level = 1; level <= levels; ++level)
    for (const wchar_t* side : {L"a", L"b"}) {
      std::string blocks, insertions;
      for (const char* next : {"a", "b"}) {
        // The last level has nothing below it, so its drawings hold just a point.
        if (level == levels) break;
        const std::string name = next + std::to_string(level + 1);
        blocks += "0\nBLOCK\n2\n" + name + "\n70\n4\n1\n" + name + ".dxf\n0\nENDBLK\n";
        insertions += "0\nINSERT\n2\n" + name + "\n";
      }
      const std::string text = "0\nSECTION\n2\nBLOCKS\n" + blocks + "0\nENDSEC\n0\nSECTION\n2\nENTITIES\n" +
                               insertions + "0\nPOINT\n10\n1\n0\nENDSEC\n0\nEOF\n";
      ASSERT_TRUE(writeFile(joinPath(folder.path(), formatText(L"%s%d.dxf", side, level)), text));
    }
  PackageFiles files;
  files.onlyReferences = true;
  ASSERT_TRUE(files.add(joinPath(folder.path(), L"a1.dxf")));
  // Of the 40 drawings written 39 are found: nothing refers to b1, and only a1 was added.
  EXPECT_EQ(files.included({}).size(), size_t(2 * levels - 1));

  const auto isChecked = [&](const wchar_t* name) { return files.find(joinPath(folder.path(), name))->isChecked; };
  files.checkWithNeeded(*files.find(joinPath(folder.path(), L"a2.dxf")), false);
  EXPECT_TRUE(isChecked(L"b2.dxf") && isChecked(L"b20.dxf"));  // the other one needs them, too
  // With a2 unchecked before, no checked drawing needs level 3 any more, and so everything below
  // it goes too.
  files.checkWithNeeded(*files.find(joinPath(folder.path(), L"b2.dxf")), false);
  EXPECT_FALSE(isChecked(L"a3.dxf") || isChecked(L"b20.dxf"));
}
