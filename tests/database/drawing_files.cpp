#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "database/layer_record.h"

namespace {

class DrawingFiles : public testing::Test {
 protected:
  void SetUp() override {
    char pattern[] = "/tmp/drawing-files-XXXXXX";
    folder_ = mkdtemp(pattern);
  }
  void TearDown() override {
    std::filesystem::remove_all(folder_);
  }
  OdString path(const std::string& name) const { return fromUtf8(folder_ + "/" + name); }
  std::string read(const std::string& name) const {
    std::ifstream in(folder_ + "/" + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }
  void write(const std::string& name, const std::string& text) const {
    std::ofstream(folder_ + "/" + name, std::ios::binary) << text;
  }

  std::string folder_;
};

OdString textOf(const OdResBuf& item) {
  OdString value;
  if (std::holds_alternative<ads_name>(item.value)) {
    value = idOf(item).handle().ascii();
  } else if (const auto* point = std::get_if<OdGePoint3d>(&item.value)) {
    value = formatText(L"%.17g,%.17g,%.17g", point->x, point->y, point->z);
  } else if (const auto* bytes = std::get_if<std::vector<uint8_t>>(&item.value)) {
    value = formatText(L"%d bytes", bytes->size());
  } else if (std::holds_alternative<double>(item.value)) {
    value = formatText(L"%.17g", item.real());
  } else {
    value = item.text().empty() ? formatText(L"%d", item.integer()) : item.text();
  }
  return formatText(L"%d %s\n", item.type, value);
}

// All objects by their handles, with everything they hold.
using Contents = std::map<uint64_t, std::string>;
Contents contentsOf(const OdDbDatabase& drawing) {
  Contents contents;
  for (OdDbObjectId id : drawing.objectIds()) {
    std::string& text = contents[uint64_t(id.handle())];
    for (const OdResBuf& item : kvdbEntGetX(id)) text += utf8(textOf(item));
  }
  return contents;
}

void expectEqual(const Contents& got, const Contents& expected) {
  EXPECT_EQ(got.size(), expected.size());
  for (auto& [handle, text] : expected) {
    auto at = got.find(handle);
    ASSERT_EQ(at == got.end() ? "nothing" : at->second, text);
  }
}

std::unique_ptr<OdDbDatabase> sampleDrawing() {
  auto drawing = std::make_unique<OdDbDatabase>();
  drawing->setLtscale(2.5);
  drawing->setInsunits(OdDb::UnitsValue(6));
  drawing->setHeaderVar(L"GRIDMAJOR", OdResBuf(RTSHORT, 9));  // has no place in the header of DXF files
  {
    auto layer = std::make_unique<OdDbLayerTableRecord>();
    layer->setName(L"Wände 墙");
    layer->setColor(OdCmColor(OdCmEntityColor(10, 200, 30)));
    layer->setIsOff(true);
    auto layers = drawing->getLayerTable(OdDb::kForWrite);
    auto added = layers->add(std::move(layer));
    registerApplication(drawing.get(), L"SAMPLE");
    added->setXData({{1001, L"SAMPLE"}, {1000, L"text ^ \n"}, {1010, OdGePoint3d(1, 2, 3)}, {1071, 123456}});
    drawing->setClayer(added->objectId());

    auto record = std::make_unique<OdDbXrecord>();
    record->setFromRbChain({{1, L"a"},
                            {40, OdResBuf::Value(1.0 / 3)},
                            {10, OdGePoint3d(4, 5, 6)},
                            {90, -7},
                            {290, 1},
                            idGroup(330, added->objectId()),
                            {310, std::vector<uint8_t>(300, 7)}});
    drawing->getNamedObjectsDictionary(OdDb::kForWrite)->setAt(L"SAMPLE_DATA", std::move(record));
  }
  return drawing;
}

}  // namespace

TEST_F(DrawingFiles, NothingIsLostBetweenSavingAndOpening) {
  auto drawing = sampleDrawing();
  const auto contents = contentsOf(*drawing);
  struct {
    const char* name;
    int precision;
  } forms[] = {{"a.dwg", 0}, {"a.dxf", 16}, {"b.dxf", -1}};
  for (auto form : forms) {
    SCOPED_TRACE(form.name);
    const bool isDxf = std::string(form.name).ends_with("dxf");
    ASSERT_EQ(isDxf ? drawing->dxfOut(path(form.name), form.precision, OdDb::k2018)
                    : drawing->saveAs(path(form.name), false, OdDb::k2010),
              eOk);
    OdDbDatabase back(false);
    ASSERT_EQ(isDxf ? back.dxfIn(path(form.name)) : back.readDwgFile(path(form.name)), eOk);
    EXPECT_EQ(back.originalFileVersion(), isDxf ? OdDb::k2018 : OdDb::k2010);
    expectEqual(contentsOf(back), contents);
    EXPECT_EQ(back.ltscale(), 2.5);
    EXPECT_EQ(int(back.insunits()), 6);
    OdResBuf major;
    EXPECT_TRUE(back.headerVar(L"GRIDMAJOR", major));
    EXPECT_EQ(major.integer(), 9);
    EXPECT_EQ(nameOfObject(back.clayer()), L"Wände 墙");
  }
}

TEST_F(DrawingFiles, AnIndependentReaderAcceptsEachVersion) {
  auto drawing = sampleDrawing();
  std::string files;
  for (int version : {16, 21, 23, 25, 27, 29, 31, 33}) {
    const std::string name = std::to_string(version) + ".dxf";
    ASSERT_EQ(drawing->dxfOut(path(name), 16, OdDb::DwgVersion(version)), eOk);
    files += " " + folder_ + "/" + name;
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path(name)), eOk) << version;
    EXPECT_EQ(back.originalFileVersion(), version);
    EXPECT_EQ(nameOfObject(back.clayer()), L"Wände 墙") << version;
  }
  EXPECT_EQ(std::system(("tests/database/audit.py" + files).c_str()), 0);
}

TEST_F(DrawingFiles, UnknownObjectsComeThrough) {
  const std::string unknown = R"(  0
WIDGET
  5
3F
330
C
100
AcDbWidget
 10
1.5
 20
2.5
 70
7
330
C
100
AcDbWidgetTail
  1
some text
1001
ACAD
1000
extra
)";
  write("a.dxf",
        "0\nSECTION\n2\nHEADER\n9\n$ACADVER\n1\nAC1032\n9\n$HANDSEED\n5\n100\n0\nENDSEC\n"
        "0\nSECTION\n2\nOBJECTS\n0\nDICTIONARY\n5\nC\n330\n0\n100\nAcDbDictionary\n3\nW\n350\n3F\n" +
            unknown + "0\nENDSEC\n0\nEOF\n");
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.dxfIn(path("a.dxf")), eOk);
  ASSERT_EQ(drawing.saveAs(path("a.dwg"), false, OdDb::k2018), eOk);
  OdDbDatabase again(false);
  ASSERT_EQ(again.readDwgFile(path("a.dwg")), eOk);
  ASSERT_EQ(again.dxfOut(path("b.dxf"), 16, OdDb::k2018), eOk);
  std::string written = read("b.dxf");
  std::erase(written, '\r');
  EXPECT_NE(written.find(unknown), written.npos) << written.substr(written.find("WIDGET"), 400);
}

TEST_F(DrawingFiles, FailuresAreToldApart) {
  auto drawing = sampleDrawing();
  ASSERT_EQ(drawing->saveAs(path("good.dwg"), false, OdDb::k2018), eOk);
  ASSERT_EQ(drawing->dxfOut(path("good.dxf"), 16, OdDb::k2018), eOk);
  const std::string dwg = read("good.dwg"), dxf = read("good.dxf");
  write("half.dwg", dwg.substr(0, dwg.size() / 2));
  write("half.dxf", dxf.substr(0, dxf.size() / 2));
  write("foreign.dwg", "AC1032" + std::string(500, '\0'));
  write("empty.dxf", "");
  struct {
    const char* name;
    OdResult expected;
  } cases[] = {{"missing.dwg", eFileNotFound}, {"missing.dxf", eFileNotFound},
               {"half.dwg", eInvalidInput},    {"half.dxf", eInvalidInput},
               {"foreign.dwg", eNotADrawing},  {"good.dxf", eOk},
               {"empty.dxf", eNotADrawing},    {"good.dwg", eOk}};
  for (auto& c : cases) {
    OdDbDatabase back(false);
    const bool isDxf = std::string(c.name).ends_with("dxf");
    EXPECT_EQ(isDxf ? back.dxfIn(path(c.name)) : back.readDwgFile(path(c.name)), c.expected) << c.name;
  }
}

TEST_F(DrawingFiles, SavingKeepsWhatWasThereUntilItIsDone) {
  auto drawing = sampleDrawing();
  write("a.dwg", "old");
  ASSERT_EQ(drawing->saveAs(path("a.dwg"), true, OdDb::k2018), eOk);
  EXPECT_EQ(read("a.bak"), "old");
  EXPECT_EQ(OdDbDatabase::readThumbnail(path("a.dwg")), std::vector<uint8_t>());
  const std::vector<uint8_t> bitmap = {1, 2, 3};
  drawing->setThumbnailBitmap(bitmap);
  ASSERT_EQ(drawing->saveAs(path("a.dwg"), false, OdDb::k2018), eOk);
  EXPECT_EQ(OdDbDatabase::readThumbnail(path("a.dwg")), bitmap);
  EXPECT_EQ(drawing->saveAs(path("no/such/folder.dwg"), true, OdDb::k2018), eFileAccessErr);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_), {}), 2);  // nothing is left lying about
}
