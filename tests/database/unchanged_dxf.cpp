/*
 * Checks that a DXF file which is read and saved again keeps its own text where nothing has
 * changed, and that changed objects are written anew. A typical test writes plan or a variant of
 * it to the temporary folder, reads it, changes an object found by its handle, saves and searches
 * the saved bytes for the pieces that plan is made of. A piece that is found has kept even its
 * number format, such as 1.50. Where values count and not their text, the saved file is read into
 * another database.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/files/drawing_files.h"
#include "database/objects_of_class.h"
#include "database/styles/layer_record.h"
#include "entities/line.h"
#include "solids/solid3d.h"

namespace {

std::string folder() { return std::filesystem::temp_directory_path(); }  // each test has one of its own
OdString path(const char* name) { return fromUtf8(folder() + "/" + name); }

// Binary mode keeps the line ends as they are, which the searches depend on. A file that can't be
// opened gives an empty string.
std::string read(const char* name) {
  std::ifstream in(folder() + "/" + name, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

// "5 20|8 Walls|" becomes groups on lines of their own.
std::string lines(std::string groups) {
  // Only the first blank of a group parts code and value; the search then goes on behind the next
  // bar, so "6 a b|" keeps the blank in "a b". The bars guide this loop and can therefore be
  // replaced only after it.
  for (size_t at = 0; (at = groups.find(' ', at)) != groups.npos; at = groups.find('|', at))
    groups.replace(at, 1, "\r\n");
  for (size_t at = 0; (at = groups.find('|', at)) != groups.npos; ++at) groups.replace(at, 1, "\r\n");
  return groups;
}

// A failed ASSERT leaves just this function, not the test that called it.
void save(OdDbDatabase& drawing, const char* name, OdDb::DwgVersion version = OdDb::k2018) {
  int leftOut = 0;
  ASSERT_EQ(saveDrawingFile(drawing, path(name), version, leftOut, false), eOk);
}

// Values that this program doesn't have, or writes in another way, in every place of a file.
const std::string own =
                      lines("5 30|330 1F|100 AcDbEntity|8 Walls|284 3|100 AcDbLine|10 1.50|20 0|30 0|11 9|21 0|31 0|"),
                  other = lines("5 31|330 1F|100 AcDbEntity|8 0|100 AcDbLine|10 2.50|20 0|30 0|11 9|21 0|31 0|"),
                  variable = "  9\r\n$OFFICEVALUE\r\n 40\r\n1.25\r\n",
                  type = lines("1 OFFICE|2 OfficeObject|3 Office|90 0|280 0|281 0|"),
                  object = lines("5 40|330 C|100 OfficeObject|90 7.0|"),
                  section = lines("0 SECTION|2 OFFICEDATA|0 OFFICERECORD|90 007|0 ENDSEC|");
const std::string plan =
    lines("0 SECTION|2 HEADER|9 $ACADVER|1 AC1032|") + variable + lines("0 ENDSEC|0 SECTION|2 CLASSES|0 CLASS|") +
    type +
    lines(
        "0 ENDSEC|0 SECTION|2 TABLES|0 TABLE|2 LAYER|5 2|100 AcDbSymbolTable|70 2|"
        "0 LAYER|5 10|330 2|100 AcDbSymbolTableRecord|100 AcDbLayerTableRecord|2 0|70 0|62 7|6 Continuous|"
        "0 LAYER|5 11|330 2|100 AcDbSymbolTableRecord|100 AcDbLayerTableRecord|2 Walls|70 0|62 3|6 Continuous|0 ENDTAB|"
        "0 TABLE|2 BLOCK_RECORD|5 1|100 AcDbSymbolTable|70 1|0 BLOCK_RECORD|5 1F|330 1|100 AcDbSymbolTableRecord|"
        "100 AcDbBlockTableRecord|2 *Model_Space|0 ENDTAB|0 ENDSEC|0 SECTION|2 ENTITIES|0 LINE|") +
    own + lines("0 LINE|") + other +
    lines("0 ENDSEC|0 SECTION|2 OBJECTS|0 DICTIONARY|5 C|330 0|100 AcDbDictionary|3 OFFICE|350 40|0 OFFICE|") + object +
    lines("0 ENDSEC|") + section + lines("0 EOF|");

TEST(UnchangedDxf, StaysAsItWasBesideChanges) {
  std::ofstream(folder() + "/plan.dxf", std::ios::binary) << plan;
  OdDbDatabase drawing(false);
  ASSERT_EQ(readDrawingFile(drawing, path("plan.dxf")), eOk);
  // Saved before any change, to compare with the file saved after it.
  save(drawing, "same.dxf");
  // Handle 31 is the piece called other, the only one that may be written anew.
  open<OdDbLine>(drawing.getOdDbObjectId(0x31), OdDb::kForWrite)->setEndPoint({5, 5, 0});
  open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
      ->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(7, 7, 0)));
  save(drawing, "changed.dxf");
  for (const std::string& part : {own, other, variable, type, object, section}) {
    EXPECT_NE(read("same.dxf").find(part), std::string::npos) << part;
    // Each piece must be there except other, so a change must neither touch its neighbours nor
    // leave the old text behind.
    EXPECT_EQ(read("changed.dxf").find(part) != std::string::npos, part != other) << part;
  }
  OdDbDatabase again(false);
  ASSERT_EQ(readDrawingFile(again, path("changed.dxf")), eOk);
  EXPECT_EQ(open<OdDbLine>(again.getOdDbObjectId(0x31))->endPoint(), OdGePoint3d(5, 5, 0));
  // The two lines of plan and the new one.
  EXPECT_EQ(objectsOfClass(again, OdDbLine::desc()).length(), 3);
}

// Goes on behind the inserted text, so a replacement that contains what is searched for isn't
// replaced again. The searched text must not be empty, as that would be found without end.
std::string replaced(std::string text, std::string_view from, std::string_view to) {
  for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
  return text;
}

// Many programs write UTF-8 where the version demands a code page.
TEST(UnchangedDxf, ChangesItsEncodingOnly) {
  // The bytes C3 A4 are one letter in UTF-8, while the version set here calls for a code page, in
  // which the same letter is the single byte E4.
  std::ofstream(folder() + "/coded.dxf", std::ios::binary)
      << replaced(replaced(plan, "AC1032", "AC1015"), "Walls", "W\xC3\xA4nde");
  OdDbDatabase drawing(false);
  ASSERT_EQ(readDrawingFile(drawing, path("coded.dxf")), eOk);
  save(drawing, "coded2.dxf", OdDb::k2000);
  // The whole entity is searched for, not just the name, so its number formats must have survived
  // the change of encoding.
  EXPECT_NE(read("coded2.dxf").find(replaced(own, "Walls", "W\xE4nde")), std::string::npos);
}

// An angle that this program would write as 330.
TEST(UnchangedDxf, ChangedObjectsKeepOtherValues) {
  std::string file = plan;
  const std::string at = lines("0 ENDSEC|0 SECTION|2 OBJECTS|");
  // The end of the ENTITIES section and the start of OBJECTS occur together only once, so the arc
  // becomes the last entity.
  file.insert(file.find(at), lines("0 ARC|5 60|330 1F|100 AcDbEntity|8 0|100 AcDbCircle|10 0|20 0|30 0|40 5|"
                                   "100 AcDbArc|50 -30|51 45|"));
  std::ofstream(folder() + "/arc.dxf", std::ios::binary) << file;
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(readDrawingFile(drawing, path("arc.dxf")), eOk);
  // Moving the arc changes its centre but neither of its angles.
  open<OdDbEntity>(drawing.getOdDbObjectId(0x60), OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({7, 0, 0}));
  save(drawing, "moved.dxf");
  // The object is written anew, so -30 becomes -30.0, but it isn't turned into 330.
  EXPECT_NE(read("moved.dxf").find(" 50\r\n-30.0\r\n"), std::string::npos);
  ASSERT_EQ(readDrawingFile(again, path("moved.dxf")), eOk);
  OdGeExtents3d box;
  open<OdDbEntity>(again.getOdDbObjectId(0x60))->getGeomExtents(box);
  // The centre is now at x 7 and the radius is 5. The arc from -30 to 45 degrees passes through 0,
  // where it reaches 12.
  EXPECT_NEAR(box.maxPoint.x, 12, 1e-9);
}

TEST(UnchangedDxf, BinaryFilesBecomeText) {
  std::ofstream(folder() + "/plan.dxf", std::ios::binary) << plan;
  OdDbDatabase drawing(false), binary(false);
  ASSERT_EQ(readDrawingFile(drawing, path("plan.dxf")), eOk);
  ASSERT_EQ(drawing.dxfOut(path("binary.dxf"), -1, OdDb::k2018), eOk);
  ASSERT_EQ(readDrawingFile(binary, path("binary.dxf")), eOk);
  save(binary, "text.dxf");
  // The file had 7.0 here. A binary file holds the number and not its text, so it comes back in
  // this program's own form, with the code padded to three places.
  EXPECT_NE(read("text.dxf").find("100\r\nOfficeObject\r\n 90\r\n7\r\n"), std::string::npos);
}

// A recovery copy contains the file.
TEST(UnchangedDxf, StaysAsItWasAfterRecovery) {
  std::ofstream(folder() + "/plan.dxf", std::ios::binary) << plan;
  OdDbDatabase drawing(false), recovered(false);
  ASSERT_EQ(readDrawingFile(drawing, path("plan.dxf")), eOk);
  // Changed before the copy is made, so the copy must carry both the text of the file and the fact
  // that this line no longer matches it.
  open<OdDbLine>(drawing.getOdDbObjectId(0x31), OdDb::kForWrite)->setEndPoint({5, 5, 0});
  ASSERT_EQ(savePacked(drawing, path("copy.dwg")), eOk);
  ASSERT_EQ(readDrawingFile(recovered, path("copy.dwg")), eOk);
  save(recovered, "recovered.dxf");
  // The same result as when saving directly after a change: everything is as it was except the
  // changed line.
  for (const std::string& part : {own, other, variable, type, object, section})
    EXPECT_EQ(read("recovered.dxf").find(part) != std::string::npos, part != other) << part;
}

TEST(UnchangedDxf, StaysAsItWasAfterUndo) {
  std::ofstream(folder() + "/plan.dxf", std::ios::binary) << plan;
  OdDbDatabase drawing(false);
  ASSERT_EQ(readDrawingFile(drawing, path("plan.dxf")), eOk);
  drawing.beginStep(L"JOIN");
  // Another line takes over handle 31, so the text that was read no longer describes the object
  // there.
  open<OdDbLine>(drawing.getOdDbObjectId(0x31), OdDb::kForWrite)->handOverTo(std::make_unique<OdDbLine>());
  drawing.endStep();
  save(drawing, "joined.dxf");
  EXPECT_EQ(read("joined.dxf").find(other), std::string::npos);
  // Undo has to bring back the object together with its text from the file, not only its geometry.
  ASSERT_EQ(drawing.undoSteps(1), 1);
  save(drawing, "undone.dxf");
  EXPECT_NE(read("undone.dxf").find(other), std::string::npos);
}

// Entities name their layers.
TEST(UnchangedDxf, FollowsNewNames) {
  std::ofstream(folder() + "/plan.dxf", std::ios::binary) << plan;
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(readDrawingFile(drawing, path("plan.dxf")), eOk);
  open<OdDbLayerTableRecord>(drawing.getOdDbObjectId(0x11), OdDb::kForWrite)->setName(L"Brick");
  save(drawing, "brick.dxf");
  ASSERT_EQ(readDrawingFile(again, path("brick.dxf")), eOk);
  EXPECT_EQ(nameOfObject(open<OdDbLine>(again.getOdDbObjectId(0x30))->layerId()), L"Brick");
  EXPECT_FALSE(again.getLayerTable()->has(L"Walls"));
  // The other line is on layer 0 and has no reason to change.
  EXPECT_NE(read("brick.dxf").find(other), std::string::npos);
}

// An INSERT without attributes has no end marker.
TEST(UnchangedDxf, ReferencesLoseErasedAttributes) {
  std::string file = plan;
  const std::string at = lines("0 ENDSEC|0 SECTION|2 OBJECTS|");
  file.insert(file.find(at),
              lines("0 INSERT|5 50|330 1F|100 AcDbEntity|8 0|100 AcDbBlockReference|66 1|2 Door|10 0|20 0|"
                    "0 ATTRIB|5 51|330 50|100 AcDbEntity|8 0|100 AcDbText|10 0|20 0|40 1|1 D1|"
                    "100 AcDbAttribute|2 NO|70 0|0 SEQEND|5 52|330 50|100 AcDbEntity|8 0|"
                    "0 LINE|5 53|330 1F|100 AcDbEntity|8 0|100 AcDbLine|10 0|20 0|11 3|21 0|"));
  std::ofstream(folder() + "/door.dxf", std::ios::binary) << file;
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(readDrawingFile(drawing, path("door.dxf")), eOk);
  // Only the attribute is erased; the insertion that announces it isn't opened.
  OpenedObject(drawing.getOdDbObjectId(0x51), OdDb::kForWrite).object()->erase();
  save(drawing, "door2.dxf");
  ASSERT_EQ(readDrawingFile(again, path("door2.dxf")), eOk);
  EXPECT_EQ(read("door2.dxf").find("SEQEND"), std::string::npos);
  EXPECT_EQ(objectsOfClass(again, OdDbLine::desc()).length(), 3);
}

// Records of .dwg files have no place for what other programs add to known classes.
TEST(UnchangedDxf, ForeignGroupsGoThroughDwgFiles) {
  const std::string foreign = "102\r\n{OFFICE\r\n 40\r\n1.25\r\n102\r\n}\r\n100\r\nOfficeData\r\n  1\r\nRoom 5\r\n";
  std::string file = plan;
  // Put directly behind the first line's groups, so the foreign ones belong to that line.
  file.insert(file.find(own) + own.size(), foreign);
  std::ofstream(folder() + "/office.dxf", std::ios::binary) << file;
  // The way goes from DXF to DWG and back to DXF, with an old and a new version of the format in
  // between.
  for (const OdDb::DwgVersion version : {OdDb::k2000, OdDb::k2018}) {
    OdDbDatabase drawing(false), again(false);
    ASSERT_EQ(readDrawingFile(drawing, path("office.dxf")), eOk);
    save(drawing, "office.dwg", version);
    ASSERT_EQ(readDrawingFile(again, path("office.dwg")), eOk);
    save(again, "office2.dxf");
    EXPECT_NE(read("office2.dxf").find(foreign), std::string::npos) << version;
  }
}

// Damaged files may use a handle twice.
TEST(UnchangedDxf, KeepsBothObjectsOfAHandle) {
  std::string file = plan;
  // The first five characters are the code 5, a line break and the handle, so only 31 becomes 30
  // and both lines claim the same one.
  file.replace(file.find(other), 5, own.substr(0, 5));
  std::ofstream(folder() + "/twice.dxf", std::ios::binary) << file;
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(readDrawingFile(drawing, path("twice.dxf")), eOk);
  save(drawing, "twice2.dxf");
  ASSERT_EQ(readDrawingFile(again, path("twice2.dxf")), eOk);
  // Both lines must be in the saved file and be read again, whatever handles they have then.
  EXPECT_EQ(objectsOfClass(again, OdDbLine::desc()).length(), 2);
}

// Since 2013 the modelling data of all solids has a section of its own.
TEST(UnchangedDxf, SolidsKeepTheirDataWhenOthersChange) {
  // Only handles are kept, since the drawing that makes the solids is gone before the file is
  // read.
  uint64_t solids[2] = {};
  {
    OdDbDatabase drawing;
    const auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    for (uint64_t& handle : solids) {
      auto box = std::make_unique<OdDb3dSolid>();
      ASSERT_EQ(box->createBox(1, 2, 3), eOk);
      handle = uint64_t(space->appendOdDbEntity(std::move(box))->objectId().handle());
    }
    save(drawing, "solids.dxf");
  }
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(readDrawingFile(drawing, path("solids.dxf")), eOk);
  save(drawing, "solids2.dxf");
  // Takes everything from the last mention of the section to the end of the file, which must
  // return unchanged when no solid was touched.
  const std::string before = read("solids.dxf"), data = before.substr(before.rfind("ACDSDATA"));
  EXPECT_NE(read("solids2.dxf").find(data), std::string::npos);
  // Only the first solid changes, so the shared section has to be written with new data for it and
  // the old data for the second.
  open<OdDb3dSolid>(drawing.getOdDbObjectId(solids[0]), OdDb::kForWrite)->createBox(5, 5, 5);
  save(drawing, "solids3.dxf");
  ASSERT_EQ(readDrawingFile(again, path("solids3.dxf")), eOk);
  for (uint64_t solid : solids) {
    OdGeExtents3d box;
    open<OdDb3dSolid>(again.getOdDbObjectId(solid))->getGeomExtents(box);
    // Both boxes were 1 wide. The first must now be 5 wide and the second still 1, which fails if
    // the data is lost or goes to the wrong solid.
    EXPECT_NEAR(box.maxPoint.x - box.minPoint.x, solid == solids[0] ? 5 : 1, 1e-9);
  }
}

}  // namespace
