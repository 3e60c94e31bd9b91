#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "annotation/multileader.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/files/bit_output.h"
#include "database/files/drawing_files.h"
#include "database/files/dwg_file.h"
#include "database/objects_of_class.h"
#include "entities/line.h"
#include "tables/table.h"

namespace {

const std::string folder = std::filesystem::temp_directory_path();

std::string read(const std::string& name) {
  std::ifstream in(folder + "/" + name, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

uint64_t addLine(OdDbDatabase& drawing, double y) {
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  const auto line = std::make_unique<OdDbLine>(OdGePoint3d(0, y, 0), OdGePoint3d(1, y, 0));
  const OdDbObjectId id = space->appendOdDbEntity(cloneOf(*line))->objectId();
  return uint64_t(id.handle());
}

// Sets a value that this program doesn't store: the plot style is that of the block.
void setPlotStyle(std::string& file, uint64_t line) {
  const DwgFrame frame = [&] {
    const DwgFile known(file);
    return known.frameOf(known.find(line));
  }();
  constexpr size_t plotStyle = 12;  // behind the values of a plain entity
  const size_t bit = frame.head + plotStyle, end = frame.end / 8;
  file[bit / 8] = char(file[bit / 8] | 0x80 >> bit % 8);
  const uint16_t sum = checkSum(std::string_view(file).substr(frame.begin, end - frame.begin));
  file[end] = char(sum);
  file[end + 1] = char(sum >> 8);
}

std::string recordOf(const std::string& file, uint64_t handle) {
  const DwgFile known(file);
  const uint32_t object = known.find(handle);
  return object == DwgFile::none ? std::string() : std::string(known.recordOf(known.frameOf(object)));
}

TEST(UnchangedRecords, GoBackBitByBit) {
  uint64_t lines[4] = {};
  {
    OdDbDatabase drawing;
    for (uint64_t& line : lines) line = addLine(drawing, double(&line - lines));
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder + "/a.dwg"), false, OdDb::k2000), eOk);
  }
  std::string before = read("a.dwg");
  for (uint64_t line : lines) setPlotStyle(before, line);
  std::ofstream(folder + "/a.dwg", std::ios::binary) << before;

  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder + "/a.dwg")), eOk);
  open<OdDbLine>(drawing.getOdDbObjectId(lines[1]), OdDb::kForWrite)->setEndPoint({5, 5, 0});
  const uint64_t added = addLine(drawing, 9);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder + "/b.dwg"), false, OdDb::k2000), eOk);
  const std::string after = read("b.dwg");
  EXPECT_EQ(recordOf(after, lines[0]), recordOf(before, lines[0]));
  EXPECT_NE(recordOf(after, lines[1]), recordOf(before, lines[1]));
  EXPECT_EQ(recordOf(after, lines[2]), recordOf(before, lines[2]));
  const DwgFile known(after);  // the last one leads to the new one
  EXPECT_EQ(known.neighboursOf(known.frameOf(known.find(lines[3]))).next, added);

  // Without the third one, both beside it lead to each other.
  open<OdDbLine>(drawing.getOdDbObjectId(lines[2]), OdDb::kForWrite)->erase();
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder + "/c.dwg"), false, OdDb::k2000), eOk);
  const std::string last = read("c.dwg");
  const DwgFile shorter(last);
  EXPECT_EQ(shorter.find(lines[2]), DwgFile::none);
  EXPECT_EQ(shorter.neighboursOf(shorter.frameOf(shorter.find(lines[1]))).next, lines[3]);
  EXPECT_EQ(shorter.neighboursOf(shorter.frameOf(shorter.find(lines[3]))).previous, lines[1]);
}

// Programs that don't know a class show the picture that such an entity brings along.
struct NewerKind {
  const wchar_t* file;
  OdDb::DwgVersion version;
  const OdRxClass* type;
  double corner[3];  // after it was moved up by 7
};

TEST(UnchangedRecords, BringPicturesOfNewerKinds) {
  const NewerKind kinds[] = {{L"plan", OdDb::k2004, OdDbMLeader::desc(), {0, 0, 7}},
                             {L"table", OdDb::k2000, OdDbTable::desc(), {30, 0, 7}}};
  for (const NewerKind& kind : kinds) {
    OdDbDatabase drawing(false);
    ASSERT_EQ(drawing.readDwgFile(OdString(L"tests/database/newer_kinds/") + kind.file + L".dwg"), eOk);
    const OdDbObjectIdArray ids = objectsOfClass(drawing, kind.type);
    ASSERT_EQ(ids.length(), 1);
    open<OdDbEntity>(ids[0], OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({0, 0, 7}));
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder + "/d.dwg"), false, kind.version), eOk);
    const std::string bytes = read("d.dwg");
    const DwgFile file(bytes);
    const DwgFrame frame = file.frameOf(file.find(uint64_t(ids[0].handle())));
    std::string picture(frame.pictureSize, '\0');
    BitInput(file.objects(), frame.pictureAt, frame.references).bytes(picture.data(), picture.size());
    EXPECT_NE(picture.find({reinterpret_cast<const char*>(kind.corner), sizeof kind.corner}), picture.npos);
    EXPECT_NE(picture.find("note"), picture.npos);
  }
}

// Programs that only know numbered colours use the nearest one.
TEST(UnchangedRecords, TellTheNumberBesideAnExactColor) {
  OdDbDatabase drawing;
  const uint64_t line = addLine(drawing, 1);
  open<OdDbLine>(drawing.getOdDbObjectId(line), OdDb::kForWrite)->setColor(OdCmEntityColor(254, 1, 1));
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder + "/e.dwg"), false, OdDb::k2004), eOk);
  const std::string bytes = read("e.dwg");
  const DwgFile file(bytes);
  const DwgFrame frame = file.frameOf(file.find(line));
  std::vector<DxfItem> items;
  GroupList groups(items);
  DwgSource source = file.source(frame, groups);
  readDwgHead(file, frame, source);
  const auto value = [&](int group) {
    const auto at = std::ranges::find(items, group, &DxfItem::group);
    return at == items.end() ? -1 : at->integer;
  };
  EXPECT_EQ(value(62), 1);
  EXPECT_EQ(value(420), 0xFE0101);
}

}  // namespace
