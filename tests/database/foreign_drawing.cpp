/*
 * Drawings are written to the temporary folder, spoilt in some of the tests, and read back to see
 * what is left and what is told about the loss. Three tests let the library write the file and
 * then compare times, turn bits over or cut off the end. OldDrawing instead puts a file together
 * byte by byte and fills in positions in its header once the parts behind it are laid out. Reading
 * has to return eOk even for spoilt files, and the loss is described in a separate text.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "entities/line.h"

// Drawings that show the file know it by the time when it was begun.
TEST(ForeignDrawing, TimesStayTheSame) {
  const std::string path = std::filesystem::temp_directory_path() / "times.dwg";
  // 25 / 97 of a day is 22268041.24 milliseconds, which whole milliseconds can't hold exactly. The
  // tolerance below, 0.6 ms, leaves room for rounding by half a millisecond and for the last bits
  // of a double, but not for losing a whole one.
  const OdDbDate begun{2461404 + 25 / 97.0};
  auto drawing = std::make_unique<OdDbDatabase>();
  drawing->setTimes(begun, begun, {}, {});
  // The second trip saves what the first one read, so a conversion that loses a little each time
  // would drift out of the tolerance.
  for (int trip = 0; trip < 2; ++trip) {
    ASSERT_EQ(drawing->saveAs(fromUtf8(path), false, OdDb::kDefaultVersion), eOk);
    drawing = std::make_unique<OdDbDatabase>(false);
    ASSERT_EQ(drawing->readDwgFile(fromUtf8(path)), eOk);
  }
  EXPECT_NEAR(drawing->tdcreate().days, begun.days, 0.6 / 86400000);
}

// The end of the file has a copy of what the beginning tells.
TEST(ForeignDrawing, DamagedPagesAreTold) {
  const std::string path = std::filesystem::temp_directory_path() / "pages.dwg";
  std::ofstream(path + ".dxf") << "0\nSECTION\n2\nENTITIES\n0\nLINE\n8\n0\n10\n1\n20\n2\n11\n3\n21\n4\n"
                                  "0\nENDSEC\n0\nEOF\n";
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.dxfIn(fromUtf8(path + ".dxf")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(path), false, OdDb::kDefaultVersion), eOk);
  std::string file;
  ASSERT_TRUE(readFile(fromUtf8(path), file));
  for (const bool isDamaged : {false, true}) {
    constexpr int inHead = 0xD4, inObjects = 0x1000;
    // XOR with false leaves the bytes alone, and with true turns over their lowest bit. Two bytes
    // change but one damaged page is expected, as the copy at the end makes up for the one in the
    // head.
    for (int at : {inHead, inObjects}) file[at] ^= isDamaged;
    std::ofstream(path) << file;
    OdDbDatabase read(false);
    OdString problem;
    EXPECT_EQ(readDrawingFile(read, fromUtf8(path), &problem), eOk);
    EXPECT_EQ(problem.indexOf(L"1 damaged page of the file") >= 0, isDamaged) << utf8(problem);
  }
}

// The lists of what is where stand at the end.
TEST(ForeignDrawing, FilesWithoutTheirEndShowWhatIsLeft) {
  const std::string path = std::filesystem::temp_directory_path() / "cut.dwg";
  std::ofstream(path + ".dxf") << "0\nSECTION\n2\nENTITIES\n0\nLINE\n11\n3\n21\n4\n0\nENDSEC\n0\nEOF\n";
  for (const auto version : {OdDb::k2000, OdDb::k2018}) {
    OdDbDatabase drawing(false);
    ASSERT_EQ(drawing.dxfIn(fromUtf8(path + ".dxf")), eOk);
    ASSERT_EQ(drawing.saveAs(fromUtf8(path), false, version), eOk);
    // A file of 30000 bytes keeps its first 20000, which takes away the lists at the end. Reading
    // still has to say which list is gone and put at least one entity into model space.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) * 2 / 3);
    OdDbDatabase cut(false);
    OdString problem;
    ASSERT_EQ(cut.readDwgFile(fromUtf8(path), &problem), eOk);
    EXPECT_GE(problem.indexOf(L"the list of objects"), 0) << utf8(problem);
    const auto model = open<OdDbBlockTableRecord>(cut.getModelSpaceId());
    EXPECT_FALSE(model->newIterator().done()) << version;
  }
}

// In old drawings a line that was changed late stands behind all others, and jumps lead there and back.
struct OldRelease {
  std::string mark;
  bool isDamaged = false;  // a byte in its header, and one in a mark
};
class OldDrawing : public testing::TestWithParam<OldRelease> {};
INSTANTIATE_TEST_SUITE_P(Releases, OldDrawing,
                         testing::Values(OldRelease{"AC1006"}, OldRelease{"AC1009"}, OldRelease{"AC1009", true}),
                         [](const auto& test) { return test.param.mark + (test.param.isDamaged ? "Damaged" : ""); });

// Since release 11 each section stands between two marks, the second of which has all bits of the first turned over,
// and each object and entry ends with a sum: those of the objects, of ten tables, of the blocks, of what was changed
// late, and of a second header.
constexpr uint64_t kMarks[][2] = {{0x30336EF854686EC4, 0x0194DC2A85C13E63}, {0xA66D3EC7F0B3EFDB, 0xCB326F4C5C24B6C9},
                                  {0x8BD31DBB6F64C40E, 0xFB6FEA18EFC24900}, {0x77619F4382C13EE2, 0x1806009666C7AB50},
                                  {0x1595BD1CCA1A90AC, 0xAF8818CE144C1616}, {0x1EB4F46856AA3CC1, 0xA5BF4D4208F4744B},
                                  {0x5BCC90843DFA4A60, 0xCD611E7FA5D6E7EF}, {0x7BE4DC2A6144EDF6, 0x8D636066BB2BB94E},
                                  {0x0C6C683650C225E1, 0x3A1C79C1565DD33B}, {0xE5FF9FC9423E18B4, 0xB0C3C375B3CBE2B6},
                                  {0x6F58E7CE7C36CAE0, 0x7F44F10555747D2B}, {0x6C888C3EEC7D2B72, 0x26846CC8FD0A727A},
                                  {0xA669A90ABBD3F9D5, 0x174B80EEC7871CCD}, {0xEA1F73A949D18D29, 0x19E00A4DF932DE99}};

TEST_P(OldDrawing, ComesWholeFromParts) {
  constexpr int placeOfSections = 0x14, placeOfTables = 0x2c, count = 1200, late = 499;  // the last of a part
  enum : short { kLine = 1, kBlock = 12, kEndOfBlock = 13, kJump = 18 };
  std::string file = GetParam().mark;
  const bool hasMarks = file == "AC1009";
  // Appends the raw bytes of its values, so their types decide the layout: 0 takes four bytes,
  // short(0) two and 0. eight.
  const auto add = [&](auto... values) { (file.append(reinterpret_cast<const char*>(&values), sizeof values), ...); };
  const short sumSize = hasMarks ? 2 : 0;
  const auto addSum = [&] { file.append(sumSize, '\0'); };
  size_t marks = 0;
  // Writes the marks from the last one written up to the given count; even ones begin a section
  // and odd ones end it. From 3 to 23 it closes the first table, writes nine empty ones and opens
  // the blocks.
  const auto addMarks = [&](size_t until) {
    for (; hasMarks && marks < until; ++marks) {
      const bool isEnd = marks % 2;
      for (uint64_t half : kMarks[marks / 2]) add(isEnd ? ~half : half);
    }
  };
  const auto addJump = [&](int to) {
    add(kJump, short(0), to);
    addSum();
  };
  // Two shorts, an int and six doubles make 2 + 2 + 4 + 48 = 56 bytes, and the size also counts
  // the sum.
  const auto addLine = [&](double x, double y) {
    add(kLine, short(56 + sumSize), 0, x, y, 0., x, y + 1, 0.);
    addSum();
  };
  const auto addLines = [&](int begin, int end, double y) {
    for (int i = begin; i < end; ++i) addLine(i, y);
  };
  file.resize(hasMarks ? 0x700 : 0x600);
  addMarks(1);
  const int objects = int(file.size());
  addLines(0, late, 2);
  const size_t jump = file.size();
  addJump(0);
  const int afterJump = int(file.size());
  addLines(late + 1, count, 2);
  const int objectsEnd = int(file.size());
  addMarks(3);
  const int table = int(file.size());
  file += '\0' + std::string("DOOR").append(28 + sumSize, '\0');  // the new releases also count its uses
  add(0x40000000);
  addSum();
  addMarks(23);
  const int blocks = int(file.size());
  add(kBlock, short(24 + sumSize), 0, 0., 0.);
  addSum();
  addLines(0, count, 4);
  add(kEndOfBlock, short(8 + sumSize), 0);
  addSum();
  const int blocksSize = int(file.size()) - blocks;
  addMarks(25);
  const int changed = int(file.size());
  addLine(late, 2);
  addJump(afterJump);
  std::memcpy(&file[jump + 4], &changed, sizeof changed);
  const int changedSize = int(file.size()) - changed;
  addMarks(28);
  const int sections[] = {objects, objectsEnd, blocks, blocksSize | 0x40000000, changed, changedSize | INT_MIN};
  std::memcpy(&file[placeOfSections], sections, sizeof sections);
  // The table's entry takes 1 + 4 + 28 + 4 = 37 bytes and two sums. Its position is split into
  // halves, because the objects before it fill more than 64 KB: with marks it is 0x116E0, written
  // as 0x16E0 and 1.
  const short entry[] = {short(37 + 2 * sumSize), 1, 0, short(table), short(table >> 16)};
  std::memcpy(&file[placeOfTables], entry, sizeof entry);
  if (GetParam().isDamaged) {
    // The start of the objects, 0x710, becomes 0x610, and the mark behind them no longer matches.
    // All lines must be found nevertheless.
    file[placeOfSections + 1] ^= 1;
    file[objectsEnd] ^= 1;
  }

  const std::string path = std::filesystem::temp_directory_path() / "old.dwg";
  std::ofstream(path) << file;
  OdDbDatabase drawing(false);
  OdString problem;
  ASSERT_EQ(readDrawingFile(drawing, fromUtf8(path), &problem), eOk);
  EXPECT_EQ(problem.empty(), !GetParam().isDamaged) << utf8(problem);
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
