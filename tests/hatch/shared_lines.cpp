// Hatches share the lines of their pattern: in memory, in copies and in our own files.
#include <gtest/gtest.h>

#include <filesystem>

#include "annotation/hatch.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "database/id_mapping.h"

static std::vector<std::vector<double>> linesIn(const OdDbDatabase& drawing) {
  std::vector<std::vector<double>> all;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator()) {
    const auto hatch = open<OdDbHatch>(id);
    std::vector<double>& lines = all.emplace_back();
    for (int i = 0; i < hatch->numPatternDefinitions(); ++i) {
      double angle, x, y, toX, toY;
      OdGeDoubleArray dashes;
      hatch->getPatternDefinitionAt(i, angle, x, y, toX, toY, dashes);
      lines.insert(lines.end(), {angle, x, y, toX, toY});
      lines.insert(lines.end(), dashes.begin(), dashes.end());
    }
  }
  return all;
}

static void expectNear(const std::vector<std::vector<double>>& found, const std::vector<std::vector<double>>& wanted) {
  ASSERT_EQ(found.size(), wanted.size());
  for (size_t i = 0; i < wanted.size(); ++i) {
    ASSERT_EQ(found[i].size(), wanted[i].size()) << i;
    for (size_t k = 0; k < wanted[i].size(); ++k) ASSERT_NEAR(found[i][k], wanted[i][k], 1e-6) << i;
  }
}

TEST(SharedLines, StandOnceInCopiesAndOurOwnFiles) {
  OdDbDatabase drawing;
  OdDbObjectIdArray hatches;
  for (int i = 0; i < 3000; ++i) {
    auto hatch = std::make_unique<OdDbHatch>();
    ASSERT_EQ(hatch->appendLoop(OdDbHatch::kPolyline, {{0, 0}, {9, 0}, {9, 9}}, {0, 0, 0}), eOk);
    ASSERT_EQ(hatch->setPattern(OdDbHatch::kPreDefined, i % 2 ? L"GRAVEL" : L"ANSI37"), eOk);
    hatch->transformBy(OdGeMatrix3d::translation({i * 10.0, 5, 0}) *
                       OdGeMatrix3d::rotation(i * 0.1, OdGeVector3d::kZAxis) *
                       OdGeMatrix3d::scaling(OdGeScale3d{1.0 + i % 7, i % 3 ? 1.0 + i % 7 : -1.0 - i % 7, 1}));
    hatches.append(open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                       ->appendOdDbEntity(std::move(hatch))
                       ->objectId());
  }
  const auto lines = linesIn(drawing);
  ASSERT_EQ(lines[0].size(), 2 * 5u);

  OdDbDatabase other, back(false), exchanged(false);
  OdDbIdMapping mapping;
  ASSERT_EQ(other.wblockCloneObjects(hatches, other.getModelSpaceId(), mapping), eOk);
  expectNear(linesIn(other), lines);

  const std::string file = std::filesystem::temp_directory_path() / "a.";
  ASSERT_EQ(savePacked(other, fromUtf8(file + "dwg")), eOk);
  EXPECT_LT(std::filesystem::file_size(file + "dwg"), 1000000u);  // with all lines in each hatch 3.5 MB
  ASSERT_EQ(back.readDwgFile(fromUtf8(file + "dwg")), eOk);
  expectNear(linesIn(back), lines);

  ASSERT_EQ(back.dxfOut(fromUtf8(file + "dxf"), 16, OdDb::k2018), eOk);  // others find them in each
  ASSERT_EQ(exchanged.dxfIn(fromUtf8(file + "dxf")), eOk);
  expectNear(linesIn(exchanged), lines);
}
