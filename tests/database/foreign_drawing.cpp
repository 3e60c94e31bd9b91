#include "database/files/foreign_drawing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/drawing_file.h"
#include "database/filer.h"
#include "database/files/own_copy.h"
#include "entities/line.h"

// The reader's package takes long for lines and the like, so they are written from its memory. A new release of it may
// keep them elsewhere: then everything still comes, but slowly.
TEST(ForeignDrawing, LinesComeFromMemory) {
  const std::string folder = std::filesystem::temp_directory_path(), path = folder + "/line.dwg";
  std::ofstream(folder + "/line.dxf")
      << "0\nSECTION\n2\nENTITIES\n0\nLINE\n8\n0\n10\n1\n20\n2\n11\n3\n21\n4\n0\nENDSEC\n0\nEOF\n";
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.dxfIn(fromUtf8(folder + "/line.dxf")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(path), false, OdDb::kShared), eOk);
  std::string file;
  ASSERT_TRUE(readFile(fromUtf8(path), file));
  std::filesystem::resize_file(path, sizeWithoutOwnCopy(file));

  const auto read = readForeignDrawing(fromUtf8(path), file);
  EXPECT_TRUE(read->problem.empty()) << utf8(read->problem);
  const std::string ofPackage = "\r\n  0\r\nLINE\r\n", ours = "\n0\r\nLINE\r\n";
  EXPECT_EQ(read->dxf.find(ofPackage), read->dxf.npos);
  EXPECT_NE(read->dxf.find(ours), read->dxf.npos);
}

// Old drawings with many objects are read in parts, which know nothing of each other. A line that was changed late
// stands behind all others, and jumps lead there and back.
TEST(ForeignDrawing, OldOnesComeWholeFromParts) {
  constexpr int placeOfSections = 0x14, placeOfTables = 0x2c, headerSize = 0x600, count = 1200;
  enum : short { kLine = 1, kBlock = 12, kEndOfBlock = 13, kJump = 18 };
  std::string file = "AC1006";
  const auto add = [&](auto... values) { (file.append(reinterpret_cast<const char*>(&values), sizeof values), ...); };
  const auto addLine = [&](double x, double y) { add(kLine, short(56), 0, x, y, 0., x, y + 1, 0.); };
  const auto addLines = [&](int begin, int end, double y) {
    for (int i = begin; i < end; ++i) addLine(i, y);
  };
  file.resize(headerSize);
  addLines(0, 700, 2);
  const size_t jump = file.size();
  add(kJump, short(0), 0);
  addLines(701, count, 2);
  const int table = int(file.size());
  file += '\0' + std::string("DOOR").append(28, '\0');
  add(0x40000000);
  const int blocks = int(file.size());
  add(kBlock, short(24), 0, 0., 0.);
  addLines(0, count, 4);
  add(kEndOfBlock, short(8), 0);
  const int changed = int(file.size());
  addLine(700, 2);
  add(kJump, short(0), int(jump) + 8);
  std::memcpy(&file[jump + 4], &changed, sizeof changed);
  const int changedSize = int(file.size()) - changed;
  const int sections[] = {headerSize, table, blocks, (changed - blocks) | 0x40000000, changed, changedSize | INT_MIN};
  std::memcpy(&file[placeOfSections], sections, sizeof sections);
  const short entry[] = {37, 1, 0, short(table), short(table >> 16)};
  std::memcpy(&file[placeOfTables], entry, sizeof entry);

  const std::string path = std::filesystem::temp_directory_path() / "old.dwg";
  std::ofstream(path) << file;
  OdDbDatabase drawing(false);
  ASSERT_EQ(readDrawingFile(drawing, fromUtf8(path)), eOk);
  const OdDbObjectId door = open<OdDbBlockTable>(drawing.getBlockTableId())->getAt(L"DOOR");
  for (const auto& [block, y] : {std::pair(drawing.getModelSpaceId(), 2.), std::pair(door, 4.)}) {
    std::vector<double> places;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(block)->newIterator()) {
      const auto line = open<OdDbLine>(id);
      EXPECT_EQ(line->startPoint().y, y);
      places.push_back(line->startPoint().x);
    }
    EXPECT_EQ(places.size(), count);
    EXPECT_TRUE(std::ranges::is_sorted(places));
  }
}
