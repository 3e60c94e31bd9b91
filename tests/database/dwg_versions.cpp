// A drawing with all kinds of objects goes through .dwg files of all versions.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <set>

#include "blocks/attribute.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/drawing_files.h"
#include "database/files/dwg_class_table.h"
#include "database/files/dwg_file.h"
#include "database/files/dwg_solids.h"
#include "database/files/page_compression.h"
#include "database/proxy.h"
#include "database/styles/layer_record.h"
#include "entities/circle.h"
#include "runner/object_line.h"
#include "solids/solid3d.h"

namespace {

// Each TEST_P below runs once for every entry, with the number as its parameter. The comparisons
// with GetParam() need these constants to rise with the age of the format.
constexpr int versions[] = {OdDb::kR14, OdDb::k2000, OdDb::k2004, OdDb::k2007, OdDb::k2010, OdDb::k2013, OdDb::k2018};

std::string folder() { return std::filesystem::temp_directory_path(); }  // each test has one of its own

// Binary mode keeps every byte as it is on disk. A file that can't be opened gives an empty
// string, not an error.
std::string bytesOf(const std::string& name) {
  std::ifstream in(folder() + "/" + name, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

class DwgVersions : public testing::TestWithParam<int> {
 protected:
  // EXPECT, not ASSERT, because ASSERT can't be used in a function that returns a value. After a
  // failed save the test goes on with whatever the file holds.
  static std::string saved(OdDbDatabase& drawing, const std::string& name) {
    EXPECT_EQ(drawing.saveAs(fromUtf8(folder() + "/" + name), false, OdDb::DwgVersion(GetParam())), eOk);
    return bytesOf(name);
  }
};

// What isn't read to its end was written in another form than it is read.
void expectReadToTheEnd(const DwgFile& file, std::set<std::string>& types) {
  std::vector<DxfItem> items;
  GroupList groups(items);
  for (uint32_t i = 0; i < file.count(); ++i) {
    const DwgFrame frame = file.frameOf(i);
    const DwgFileType& type = file.typeOf(frame.type);
    // Noted before the skip below, so types that aren't read here still count as present in the
    // file.
    types.insert(type.type);
    if (!type.isReadable() || type.type == "TABLE") continue;
    // The list of groups is shared by all objects, so it has to be emptied before each one.
    groups.clear();
    DwgSource source = file.source(frame, groups);
    source.type = type.type;
    // The head comes first in the data; type.read goes on from where it ends.
    readDwgHead(file, frame, source);
    type.read(source);
    // Reading too much shows here, reading too little in the two checks of left() below. Data and
    // texts are counted apart, so each needs its own check.
    EXPECT_FALSE(source.isOverrun()) << type.type << ' ' << std::hex << frame.handle;
    if (type.type == "LAYOUT") continue;  // ends with the number of viewports, which are found anyway
    EXPECT_EQ(source.data.left(), 0) << type.type << ' ' << std::hex << frame.handle;
    EXPECT_EQ(source.texts.left(), 0) << type.type << ' ' << std::hex << frame.handle;
  }
}

// All objects with their values in any order, without handles and the numbers of anonymous blocks.
std::multiset<std::string> contentsOf(const OdDbDatabase& drawing) {
  std::multiset<std::string> lines;
  // Turns "*U12" into "*U" and "*Paper_Space0" into "*Paper_Space"; a name without digits at its
  // end stays as it is.
  const std::regex blockNumber(R"(\*([A-Z][a-z_A-Z]*)\d+)");
  for (OdDbObjectId id : drawing.objectIds()) {
    std::istringstream line(std::regex_replace(objectLine(id), blockNumber, "*$1"));
    std::string type, word, all;
    // The type stays in front of the sorted words, as isHeldDifferently takes everything up to the
    // first space for it.
    line >> type;
    std::multiset<std::string> values;
    while (line >> word) values.insert(word);
    for (const std::string& value : values) all += ' ' + value;
    lines.insert(type + all);
  }
  return lines;
}

bool hasLineWith(const std::multiset<std::string>& lines, std::string_view part) {
  return std::ranges::any_of(lines, [&](const std::string& line) { return line.find(part) != line.npos; });
}

// Objects that newer files hold in another form than the sample does, or not at all.
bool isHeldDifferently(const std::string& line) {
  static const std::set<std::string_view> types{"3dsolid", "datalink",    "dictionary",  "mleaderstyle", "spline",
                                                "surface", "proxyentity", "proxyobject", "tablestyle",   "xrecord"};
  return types.contains(std::string_view(line).substr(0, line.find(' ')));
}

}  // namespace

TEST_P(DwgVersions, HoldAllKindsOfObjects) {
  // The sample is made in one of three forms: files before 2004 start from R2000, those of 2004,
  // 2007 and 2010 from R2010, and 2013 and 2018 from R2018.
  const std::string sample = folder() + "/sample.dxf", version = GetParam() < OdDb::k2004   ? " R2000"
                                                                 : GetParam() < OdDb::k2013 ? " R2010"
                                                                                            : " R2018";
  // The path of the script is relative, so the tests have to be started from the folder that holds
  // tools.
  ASSERT_EQ(std::system(("tools/trouble/sample_drawing.py " + sample + version).c_str()), 0);
  OdDbDatabase drawing(false), back(false);
  ASSERT_EQ(drawing.dxfIn(fromUtf8(sample)), eOk);
  {
    // The solid is made here, not by the script; the search for "volume" further down relies on
    // it.
    auto solid = std::make_unique<OdDb3dSolid>();
    solid->createBox(10, 20, 30);
    open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(solid));
  }
  if (GetParam() >= OdDb::k2004) {
    OdCmColor color(OdCmEntityColor(10, 200, 30));
    color.setNamesFromDictionaryKey(L"BOOK$green");
    open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), OdDb::kForWrite)->setColor(color);
  }
  const std::string bytes = saved(drawing, "a.dwg");
  EXPECT_EQ(std::system(("tools/trouble/dwg_objects.py " + folder() + "/a.dwg >/dev/null").c_str()), 0);
  std::set<std::string> types;
  // The set holds copies of the names, so it can be used after this temporary DwgFile is gone.
  expectReadToTheEnd(DwgFile(bytes), types);
  for (const bool ofEntities : {true, false}) {
    for (const DwgClass& row : dwgClasses(ofEntities)) {
      // Only classes that belong to the version under test must occur; for example, one that
      // begins with 2010 isn't asked for in a file of 2004.
      const bool isExpected = row.versions.has(OdDb::DwgVersion(GetParam()));
      EXPECT_TRUE(!isExpected || types.contains(std::string(row.type))) << row.type << " isn't in the sample";
    }
  }
  // Reading may return eOk and still describe a problem, so both are checked.
  OdString problem;
  ASSERT_EQ(back.readDwgFile(fromUtf8(folder() + "/a.dwg"), &problem), eOk);
  EXPECT_EQ(utf8(problem), "");
  const std::multiset<std::string> before = contentsOf(drawing), after = contentsOf(back);
  EXPECT_TRUE(hasLineWith(after, "中文文字"));
  EXPECT_TRUE(hasLineWith(after, "volume")) << "of the solid";
  if (GetParam() < OdDb::k2010) return;  // newer objects become simpler ones
  // The comparison goes one way: each line from before must be found again, but further objects in
  // the file that was read don't matter. Of several equal lines, one is enough.
  for (const std::string& line : before) {
    // Applies to 2010 and 2013 here, as older versions have returned already.
    const bool hasLines = GetParam() < OdDb::k2018 && line.find("Embedded") != line.npos;  // an attribute
    EXPECT_TRUE(hasLines || isHeldDifferently(line) || after.contains(line)) << line;
  }
}

TEST_P(DwgVersions, KeepLockedAttributes) {
  OdDbDatabase drawing, back(false);
  auto tag = std::make_unique<OdDbAttributeDefinition>();
  tag->setLockPositionInBlock(true);
  // The handle is kept in the file, unlike the object id, so it finds the same attribute in the
  // other database.
  const OdDbHandle handle = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                                ->appendOdDbEntity(std::move(tag))
                                ->objectId()
                                .handle();
  saved(drawing, "locked.dwg");
  ASSERT_EQ(back.readDwgFile(fromUtf8(folder() + "/locked.dwg")), eOk);
  const auto read = open<OdDbAttributeDefinition>(back.getOdDbObjectId(handle));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->lockPositionInBlock(), GetParam() >= OdDb::k2007);  // older files can't say it
}

// One isoline as stored in the file; kind takes the values of the enum in
// SolidsBringTheirIsolines.
struct Wire {
  int kind = 0;
  OdGePoint3dArray points;
};

// Takes the fields behind the body of the solid one by one. The reader only moves forward, so
// values nobody needs must be read as well, and in this order; leaving one out would shift all
// that follow. The point before the wires is handed back in middle.
std::vector<Wire> wiresOf(const DwgFile& file, OdDbObjectId solid, OdGePoint3d& middle) {
  const DwgFrame frame = file.frameOf(file.find(uint64_t(solid.handle())));
  std::vector<DxfItem> items;
  GroupList groups(items);
  DwgSource source = file.source(frame, groups);
  readDwgHead(file, frame, source);
  DwgReader f(source, "AcDbModelerGeometry");
  dwg::body(f);
  const auto point = [&] {
    // The reader adds the point to the groups, which lie in items, so the newest item is the one
    // just read.
    f.point(10);
    return OdGePoint3d(items.back().real[0], items.back().real[1], items.back().real[2]);
  };
  EXPECT_TRUE(f.bit() && f.bit());
  middle = point();
  f.int32(), f.bit();
  std::vector<Wire> wires(size_t(f.count()));
  for (Wire& wire : wires) {
    wire.kind = f.byte();
    EXPECT_EQ(f.int32(), -1) << "the first face is the curved one";
    f.int16(), f.int32();
    // The loop has no step of its own; f.more decides when the points are used up.
    for (int points = f.count(); f.more(points);) wire.points.append(point());
    f.bit();
  }
  return wires;
}

// Programs without a modelling kernel have only these lines.
TEST_P(DwgVersions, SolidsBringTheirIsolines) {
  enum { kLine = 1, kCircle, kArc };
  // Away from the origin, so wires that were stored without the move of the solid would fail the
  // distances below.
  const OdGePoint3d centre(20, 5, 1);
  OdDbDatabase drawing;
  OdDbObjectId ids[2];
  for (OdDbObjectId& id : ids) {
    auto solid = std::make_unique<OdDb3dSolid>();
    // The first id gets a sphere of radius 3, the second a cylinder of height 6: a frustum whose
    // radii are all 3.
    ASSERT_EQ(&id == ids ? solid->createSphere(3) : solid->createFrustum(6, 3, 3, 3), eOk);
    ASSERT_EQ(solid->transformBy(OdGeMatrix3d::translation(centre.asVector())), eOk);
    id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
             ->appendOdDbEntity(std::move(solid))
             ->objectId();
  }
  const std::string bytes = saved(drawing, "wires.dwg");
  const DwgFile file(bytes);
  OdGePoint3d middle;
  std::map<int, int> kinds;
  for (const Wire& wire : wiresOf(file, ids[0], middle)) {
    ++kinds[wire.kind];
    // Must stop the test on failure, since the points are taken by index below.
    ASSERT_EQ(wire.points.length(), 3);
    for (const OdGePoint3d& point : wire.points) EXPECT_NEAR(point.distanceTo(centre), 3, 1e-9);
    const double across = wire.points[0].distanceTo(wire.points[2]);
    if (wire.kind == kArc) {
      // Twice the radius of 3, so the ends of the arc lie opposite each other.
      EXPECT_NEAR(across, 6, 1e-9) << "from pole to pole";
    }
    if (wire.kind == kCircle) {
      EXPECT_NEAR(across, wire.points[0].distanceTo(wire.points[1]), 1e-9);
    }
  }
  // Comparing the whole map also rules out wires of another kind, which would add an entry.
  EXPECT_EQ(kinds, (std::map<int, int>{{kCircle, 4}, {kArc, 4}}));
  EXPECT_NEAR(middle.distanceTo(centre), 0, 1e-6);

  const std::vector<Wire> lines = wiresOf(file, ids[1], middle);
  EXPECT_EQ(lines.size(), 4);
  for (const Wire& wire : lines) {
    EXPECT_EQ(wire.kind, kLine);
    ASSERT_EQ(wire.points.length(), 2);
    // The lines run along the whole height, in either direction, hence the absolute value. The
    // next check puts them on the mantle, 3 from the axis through the centre.
    EXPECT_NEAR(std::abs(wire.points[1].z - wire.points[0].z), 6, 1e-9);
    EXPECT_NEAR(std::hypot(wire.points[0].x - centre.x, wire.points[0].y - centre.y), 3, 1e-9);
  }
}

// Three tests with seven versions each make 21 runs.
INSTANTIATE_TEST_SUITE_P(All, DwgVersions, testing::ValuesIn(versions));

// Other programs number the vertices, and may list the numbers behind all places.
// Colours of colour books are objects. Entities refer to them, or have the name as extended data.
TEST(DwgColors, BelongToTheirBook) {
  OdCmColor rose(OdCmEntityColor(255, 0, 81));
  rose.setNamesFromDictionaryKey(L"BOOK$rose");
  // The same colour is saved twice: once with its object in the dictionary, once without. Either
  // way the circle must come back with its name.
  for (const bool hasObject : {true, false}) {
    OdDbDatabase drawing, back(false);
    if (hasObject) {
      auto object = std::make_unique<OdDbProxyObject>();
      object->proxyContent().dxfName = L"DBCOLOR";
      // The same colour as rose: 0xFF0051 is 255, 0, 81. The name in group 430 is also the key in
      // the dictionary.
      object->proxyContent().groups = {{100, L"AcDbColor"}, {62, 1}, {420, 0xFF0051}, {430, L"BOOK$rose"}};
      const OdDbObjectId colors = drawing.getDictionaryId(L"ACAD_COLOR", true);
      open<OdDbDictionary>(colors, OdDb::kForWrite)->setAt(L"BOOK$rose", std::move(object));
    }
    auto circle = std::make_unique<OdDbCircle>(OdGePoint3d(1, 2, 0), OdGeVector3d::kZAxis, 5);
    circle->setColor(rose);
    const OdDbObjectId id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                                ->appendOdDbEntity(std::move(circle))
                                ->objectId();
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/rose.dwg"), false, OdDb::k2018), eOk);
    ASSERT_EQ(back.readDwgFile(fromUtf8(folder() + "/rose.dwg")), eOk);
    const auto read = open<OdDbCircle>(back.getOdDbObjectId(id.handle()));
    EXPECT_EQ(read->color(), rose);
    EXPECT_EQ(read->center(), OdGePoint3d(1, 2, 0));
    const std::string bytes = bytesOf("rose.dwg");
    const DwgFile file(bytes);
    const DwgFrame frame = file.frameOf(file.find(uint64_t(id.handle())));
    const bool hasData = BitInput(file.objects(), frame.data, frame.end).shortInt16() != 0;  // the name
    // Exactly one of the two forms is used: with an object there is no extended data, without one
    // there is.
    EXPECT_NE(hasData, hasObject);
  }
}

TEST(DwgPolylines, KeepNumbersOfVertices) {
  // Each space becomes a line break, so no value may contain one; the space at the end closes the
  // last line. Both places (10 and 20) come before the two numbers (91), which belong to them in
  // order.
  std::string dxf =
      "0 SECTION 2 HEADER 9 $ACADVER 1 AC1027 0 ENDSEC 0 SECTION 2 ENTITIES 0 LWPOLYLINE 100 AcDbEntity 8 0 "
      "100 AcDbPolyline 90 2 70 0 10 0 20 0 10 5 20 0 91 7 91 8 0 ENDSEC 0 EOF ";
  std::ranges::replace(dxf, ' ', '\n');
  // The temporary stream is closed at the end of this statement, so the file is complete before it
  // is read.
  std::ofstream(folder() + "/numbered.dxf") << dxf;
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.dxfIn(fromUtf8(folder() + "/numbered.dxf")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/numbered.dwg"), false, OdDb::k2013), eOk);
  const std::string bytes = bytesOf("numbered.dwg");
  const DwgFile file(bytes);
  std::vector<DxfItem> items;
  GroupList groups(items);
  for (uint32_t i = 0; i < file.count(); ++i) {
    const DwgFrame frame = file.frameOf(i);
    const DwgFileType& type = file.typeOf(frame.type);
    // The drawing has a single polyline, so items holds just its groups after the loop.
    if (type.type != "LWPOLYLINE") continue;
    DwgSource source = file.source(frame, groups);
    readDwgHead(file, frame, source);
    type.read(source);
  }
  std::vector<int64_t> numbers;
  for (const DxfItem& item : items)
    if (item.group == 91) numbers.push_back(item.integer);
  EXPECT_EQ(numbers, (std::vector<int64_t>{7, 8}));
}

// As in files of version 2007 from other programs.
TEST(DwgPages, DifferInSize) {
  const std::string_view pages[] = {"one", "longer", "?"};
  // Page i fills the room from borders[i] to borders[i + 1], so three pages need four borders: 3,
  // 6 and 2 bytes.
  constexpr size_t borders[] = {0, 3, 9, 11};
  const RawBytes all = joinPages(borders, [&](size_t i, char* out, size_t room) { return pages[i].copy(out, room); });
  // "?" fills one of its two bytes and the other stays zero. The length is given because a
  // string_view made from the literal alone would end before that zero.
  EXPECT_EQ(std::string_view(all), std::string_view("onelonger?\0", 11));
}
