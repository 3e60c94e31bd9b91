/*
 * Saves drawings, loads them into a second database, changes a little or nothing, saves again and
 * compares the stored records, so that data the program doesn't understand or didn't touch is
 * shown to survive. Handles tie the steps together, as they name the same object in the first
 * file, in memory and in the next file. To imitate other programs, helpers overwrite bits in a
 * saved file. That has an order: find the frame, change the bits, renew the check sum, write the
 * file, and only then load it. The files in the temporary folder are the only state that the steps
 * of a test share outside memory.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "annotation/leader.h"
#include "annotation/linear_dimension.h"
#include "annotation/multileader.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/bit_output.h"
#include "database/files/body_section.h"
#include "database/files/drawing_files.h"
#include "database/files/dwg_file.h"
#include "database/files/dwg_sections_2007.h"
#include "database/objects_of_class.h"
#include "database/styles/dimension_style.h"
#include "database/styles/linetype_record.h"
#include "database/styles/mline_style.h"
#include "database/styles/text_style.h"
#include "database/summary_info.h"
#include "database/unrecorded.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/text.h"
#include "images/raster_image.h"
#include "plot/layout_manager.h"
#include "solids/solid3d.h"
#include "tables/table.h"
#include "tables/table_style.h"

namespace {

// The path turns into a std::string by itself only where paths are made of plain chars.
std::string folder() { return std::filesystem::temp_directory_path(); }  // each test has one of its own

// Binary mode keeps the bytes as they are. A file that can't be opened gives an empty string and
// no error, since the iterator is then at its end from the start.
std::string read(const std::string& name) {
  std::ifstream in(folder() + "/" + name, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

// The line runs from (0, y) to (1, y), so y tells the lines of a test apart. What is returned is
// the handle of the appended copy, since a handle can be looked up in a file and in another
// database.
uint64_t addLine(OdDbDatabase& drawing, double y) {
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  const auto line = std::make_unique<OdDbLine>(OdGePoint3d(0, y, 0), OdGePoint3d(1, y, 0));
  const OdDbObjectId id = space->appendOdDbEntity(cloneOf(*line))->objectId();
  return uint64_t(id.handle());
}

// The handle has to be in the file, as the result of find goes on unchecked. The frame is used
// after the DwgFile is gone, so callers apply it as a set of positions to the bytes they hold
// themselves.
DwgFrame frameOf(const std::string& file, uint64_t handle) {
  const DwgFile known(file);
  return known.frameOf(known.find(handle));
}

// Bits behind the values of a plain entity.
constexpr size_t plotStyle = 12, lineWeight = 22;
// Bits count from the highest one of a byte. Bit 13, for example, is in byte 1 under the mask 0x80
// >> 5, which is 0x04. The position is applied to the file itself, which suits the version 2000
// files used here, while newer ones need their object section unpacked first.
bool hasBit(const std::string& file, uint64_t line, size_t behind) {
  const size_t bit = frameOf(file, line).head + behind;
  return file[bit / 8] & 0x80 >> bit % 8;
}

// Changes one bit in place and leaves the other seven of its byte alone. The size of the record
// stays the same, so frames found before remain right.
void setBit(std::string& bytes, size_t at, bool value) {
  const int mask = 0x80 >> at % 8;
  bytes[at / 8] = char(value ? bytes[at / 8] | mask : bytes[at / 8] & ~mask);
}

// Takes the bytes of the number as they lie in memory, each from its highest bit. The place
// needn't begin a byte: with at = 3 the first byte of the number covers bits 3 to 10.
void setReal(std::string& bytes, size_t at, double value) {
  for (size_t i = 0; i < 64; ++i) setBit(bytes, at + i, reinterpret_cast<const char*>(&value)[i / 8] & 0x80 >> i % 8);
}

// The begin of a frame counts bytes, its end counts bits, hence the division. The sum covers the
// record up to that end and is stored right behind it with the low byte first: 0x1234 becomes
// 0x34, 0x12. It has to come after the last change to the record, or the two no longer agree.
void setSum(std::string& objects, const DwgFrame& frame) {
  const size_t end = frame.end / 8;
  const uint16_t sum = checkSum(std::string_view(objects).substr(frame.begin, end - frame.begin));
  objects[end] = char(sum);
  objects[end + 1] = char(sum >> 8);
}

// The plot style is that of the block, and the lineweight has a number that this program doesn't know.
void setLooks(std::string& file, uint64_t line) {
  setBit(file, frameOf(file, line).head + plotStyle, true);
  setBit(file, frameOf(file, line).head + lineWeight, false);
  // Comes last because the sum covers both bits changed above.
  setSum(file, frameOf(file, line));
}

// An object that isn't in the file gives an empty string, which lets tests ask whether something
// was saved at all. Two missing objects therefore compare as equal. The bytes are copied because
// the DwgFile ends with this function.
std::string recordOf(const std::string& file, uint64_t handle) {
  const DwgFile known(file);
  const uint32_t object = known.find(handle);
  return object == DwgFile::none ? std::string() : std::string(known.recordOf(known.frameOf(object)));
}

// Ordered by handle, so two files compare as equal if they have the same objects with the same
// bytes, no matter in which order or where these stand in the file.
std::map<uint64_t, std::string> recordsOf(const std::string& file) {
  const DwgFile known(file);
  std::map<uint64_t, std::string> records;
  for (uint32_t i = 0; i < known.count(); ++i) records[known.handleOf(i)] = known.recordOf(known.frameOf(i));
  return records;
}

// Four lines take different ways: the first and third are left alone, the second is changed, and
// the last only gets a new neighbour. The altered bits tell whether a record was kept or made anew
// from the values in memory.
TEST(UnchangedRecords, GoBackBitByBit) {
  uint64_t lines[4] = {};
  {
    OdDbDatabase drawing;
    // The difference of the addresses is the index, so the lines get y = 0, 1, 2 and 3.
    for (uint64_t& line : lines) line = addLine(drawing, double(&line - lines));
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/a.dwg"), false, OdDb::k2000), eOk);
  }
  std::string before = read("a.dwg");
  for (uint64_t line : lines) setLooks(before, line);
  // The stream is a temporary, so it is closed and its content written out at the end of this
  // statement, before the drawing is read below.
  std::ofstream(folder() + "/a.dwg", std::ios::binary) << before;

  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/a.dwg")), eOk);
  // Opened for one statement only, so the line is closed again before the drawing is saved.
  open<OdDbLine>(drawing.getOdDbObjectId(lines[1]), OdDb::kForWrite)->setEndPoint({5, 5, 0});
  const uint64_t added = addLine(drawing, 9);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/b.dwg"), false, OdDb::k2000), eOk);
  const std::string after = read("b.dwg");
  EXPECT_EQ(recordOf(after, lines[0]), recordOf(before, lines[0]));
  EXPECT_NE(recordOf(after, lines[1]), recordOf(before, lines[1]));
  // The second line has a new end point and so another record, but the bit that was set in the
  // file must still be in it.
  EXPECT_TRUE(hasBit(after, lines[1], plotStyle));
  EXPECT_EQ(recordOf(after, lines[2]), recordOf(before, lines[2]));
  const DwgFile known(after);  // the last one leads to the new one
  EXPECT_EQ(known.neighboursOf(known.frameOf(known.find(lines[3]))).next, added);
  // The link to the added line changes this record too. The cleared bit shows that the rest of it
  // was kept and not filled in from what the program knows of lineweights.
  EXPECT_FALSE(hasBit(after, lines[3], lineWeight));

  // Without the third one, both beside it lead to each other.
  open<OdDbLine>(drawing.getOdDbObjectId(lines[2]), OdDb::kForWrite)->erase();
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/c.dwg"), false, OdDb::k2000), eOk);
  const std::string last = read("c.dwg");
  const DwgFile shorter(last);
  // An erased object has no record in the new file, so find answers with none.
  EXPECT_EQ(shorter.find(lines[2]), DwgFile::none);
  EXPECT_EQ(shorter.neighboursOf(shorter.frameOf(shorter.find(lines[1]))).next, lines[3]);
  EXPECT_EQ(shorter.neighboursOf(shorter.frameOf(shorter.find(lines[3]))).previous, lines[1]);
  EXPECT_FALSE(hasBit(last, lines[3], lineWeight));
}

// Texts begin at any bit of a record.
int recordsWith(const std::string& file, const std::string& text) {
  // Tries the eight possible shifts: two neighbouring bytes are joined to 16 bits and moved right
  // by 8 - shift. With shift 3, 0x0A 0x20 gives 0x0A20 >> 5 = 0x51, the letter Q. The text is
  // compared byte by byte, which suits files that store one byte for a character.
  const DwgFile known(file);
  int count = 0;
  for (uint32_t i = 0; i < known.count(); ++i) {
    const std::string record(known.recordOf(known.frameOf(i)));
    bool isThere = false;
    for (size_t shift = 0; shift < 8 && !isThere; ++shift) {
      std::string shifted;
      // Stops one byte early because each step needs the byte behind it. A text that ends in the
      // very last byte of a record isn't found without a shift.
      for (size_t at = 0; at + 1 < record.size(); ++at)
        shifted += char((uint8_t(record[at]) << 8 | uint8_t(record[at + 1])) >> (8 - shift));
      isThere = shifted.find(text) != shifted.npos;
    }
    // Adds 1 for a record however often the text is in it, so the result counts records and not
    // places.
    count += isThere;
  }
  return count;
}

// Blocks are named in two records, layouts in their own one and in the list.
TEST(UnchangedRecords, RenamedBlocksAndLayoutsHaveTheirNewNameThroughout) {
  {
    OdDbDatabase drawing;
    auto door = std::make_unique<OdDbBlockTableRecord>();
    door->setName(L"Oaken door");
    drawing.getBlockTable(OdDb::kForWrite)->add(std::move(door));
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/named.dwg"), false, OdDb::k2000), eOk);
  }
  // Counted before the change as well. If only the renamed object were written anew and the other
  // record copied, the count for the new name below would be 1 instead of 2.
  ASSERT_EQ(recordsWith(read("named.dwg"), "Oaken door"), 2);
  ASSERT_EQ(recordsWith(read("named.dwg"), "Layout1"), 2);
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/named.dwg")), eOk);
  // Only the block is opened and changed here, yet the second record that has its name must
  // follow.
  open<OdDbBlockTableRecord>(drawing.getBlockTable()->getAt(L"Oaken door"), OdDb::kForWrite)->setName(L"Steel door");
  // The layout is renamed through its entry in the list, so here it is the layout's own record
  // that must follow.
  ASSERT_EQ(drawing.getLayoutDictionary(OdDb::kForWrite)->setName(L"Layout1", L"Ground floor"), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/renamed.dwg"), false, OdDb::k2000), eOk);
  EXPECT_EQ(recordsWith(read("renamed.dwg"), "Steel door"), 2);
  EXPECT_EQ(recordsWith(read("renamed.dwg"), "Ground floor"), 2);
}

// Puts one line on the first sheet and one on a new sheet, then makes the new one current between
// loading and saving. What the header calls the paper space changes with that, but no line may
// change its sheet.
TEST(UnchangedRecords, EntitiesStayOnTheirSheetWhenAnotherOneIsCurrent) {
  uint64_t lines[2] = {};
  {
    OdDbDatabase drawing;
    // The second id stays null until createLayout fills it in below.
    OdDbObjectId layout, sheets[2] = {drawing.getPaperSpaceId()};
    ASSERT_EQ(layoutManager()->createLayout(L"Plan", layout, sheets[1], &drawing), eOk);
    for (int i = 0; i < 2; ++i) {
      auto sheet = open<OdDbBlockTableRecord>(sheets[i], OdDb::kForWrite);
      lines[i] = uint64_t(sheet->appendOdDbEntity(std::make_unique<OdDbLine>())->objectId().handle());
    }
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/sheets.dwg"), false, OdDb::k2000), eOk);
  }
  const std::string before = read("sheets.dwg");
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/sheets.dwg")), eOk);
  ASSERT_EQ(layoutManager()->setCurrentLayout(L"Plan", &drawing), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/plan.dwg"), false, OdDb::k2000), eOk);
  const std::string after = read("plan.dwg");
  const DwgFile old(before), now(after);
  // Makes sure that the switch has reached the file. Without it the comparison of the owners below
  // would show nothing.
  EXPECT_NE(now.header().paperSpace, old.header().paperSpace);
  const auto blocks = uint64_t(drawing.getBlockTableId().handle());  // lists the current sheet apart from others
  EXPECT_NE(recordOf(after, blocks), recordOf(before, blocks));
  // The owners are compared and not the records, since a record may have to change so that its
  // line stays with the same sheet.
  for (uint64_t line : lines) EXPECT_EQ(now.ownerOf(now.find(line)), old.ownerOf(old.find(line)));
}

// Other programs draw texts from where they begin, not from where they are aligned.
TEST(UnchangedRecords, AlignedTextsBeginElsewhereWithAnotherFont) {
  for (const std::string name : {"aligned.dwg", "aligned.dxf"}) {
    uint64_t text = 0;
    int leftOut = 0;
    const auto standard = [](const OdDbDatabase& drawing) {
      return drawing.getSymbolTable(drawing.getTextStyleTableId())->getAt(L"Standard");
    };
    // An ASSERT inside a lambda leaves only the lambda. The test itself goes on after a failed
    // save and fails at the end.
    const auto save = [&](OdDbDatabase& drawing) {
      ASSERT_EQ(saveDrawingFile(drawing, fromUtf8(folder() + "/" + name), OdDb::k2000, leftOut, false), eOk);
    };
    // A DWG file gives the whole record, a DXF file 50 characters from the subclass marker on,
    // where the first values of the text stand. The carriage return in the marker keeps it from
    // matching longer class names such as that of the text style. Without a match substr would
    // throw.
    const auto stored = [&] {
      const std::string file = read(name), values = "AcDbText\r";
      return name.ends_with("dwg") ? recordOf(file, text) : file.substr(file.find(values), 50);
    };
    {
      OdDbDatabase drawing;
      auto aligned = std::make_unique<OdDbText>(OdGePoint3d(), L"Section A-A", standard(drawing), 2.5);
      // With right alignment the place where the text begins depends on its width, and so on the
      // font.
      aligned->setHorizontalMode(OdDbText::kRight);
      auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
      text = uint64_t(space->appendOdDbEntity(std::move(aligned))->objectId().handle());
      save(drawing);
    }
    const std::string before = stored();
    OdDbDatabase drawing(false);
    ASSERT_EQ(readDrawingFile(drawing, fromUtf8(folder() + "/" + name)), eOk);
    save(drawing);
    // Saving without a change must not move the beginning, otherwise the difference below couldn't
    // be put down to the font.
    EXPECT_EQ(stored(), before);
    // Only the style changes here, the text itself isn't opened. Its stored beginning must still
    // be computed anew, so a record can't be kept just because its own object is untouched.
    open<OdDbTextStyleTableRecord>(standard(drawing), OdDb::kForWrite)->setFileName(L"arial.ttf");
    save(drawing);
    EXPECT_NE(stored(), before) << name;
  }
}

// A block's record lists the references to it. The only reference goes from Door to Window, which
// changes the record of Door although nobody opened that block.
TEST(UnchangedRecords, BlocksListOnlyTheirOwnReferences) {
  uint64_t door = 0;
  const auto add = [](OdDbDatabase& drawing, const wchar_t* name) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(name);
    return drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
  };
  {
    OdDbDatabase drawing;
    const OdDbObjectId block = add(drawing, L"Door");
    add(drawing, L"Window");
    door = uint64_t(block.handle());
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    space->appendOdDbEntity(std::make_unique<OdDbBlockReference>(OdGePoint3d(), block));
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/door.dwg"), false, OdDb::k2000), eOk);
  }
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/door.dwg")), eOk);
  // The drawing has just one reference, so the first one found is the one to change.
  open<OdDbBlockReference>(objectsOfClass(drawing, OdDbBlockReference::desc()).first(), OdDb::kForWrite)
      ->setBlockTableRecord(drawing.getBlockTable()->getAt(L"Window"));
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/window.dwg"), false, OdDb::k2000), eOk);
  // The sizes are compared because the list of Door has lost its entry, so its record must have
  // become shorter. A mere difference could also come from something else.
  EXPECT_LT(recordOf(read("window.dwg"), door).size(), recordOf(read("door.dwg"), door).size());
}

// Dots is added before Fence, so deleting it moves Fence up in the order of linetypes. A style
// that tells its linetype by its place would then lead to another one if its record were copied as
// it was.
TEST(UnchangedRecords, MultilinesKeepTheirLinetypeWhenAnotherOneIsDeleted) {
  const auto linetypes = [](OdDbDatabase& drawing) {
    return open<OdDbSymbolTable>(drawing.getLinetypeTableId(), OdDb::kForWrite);
  };
  {
    OdDbDatabase drawing;
    OdDbObjectId last;
    for (const wchar_t* name : {L"Dots", L"Dashes", L"Fence"}) {
      auto linetype = std::make_unique<OdDbLinetypeTableRecord>();
      linetype->setName(name);
      // After the loop this is the id of Fence, the last name in the list.
      last = linetypes(drawing)->add(std::move(linetype))->objectId();
    }
    const OdDbObjectId id = drawing.getMLStyleDictionary()->getAt(L"Standard");
    open<OdDbMlineStyle>(id, OdDb::kForWrite)->setElement(0, 0.5, {}, last);
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/rails.dwg"), false, OdDb::k2013), eOk);
  }
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/rails.dwg")), eOk);
  open<OdDbObject>(linetypes(drawing)->getAt(L"Dots"), OdDb::kForWrite)->erase();
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/fewer.dwg"), false, OdDb::k2013), eOk);
  ASSERT_EQ(again.readDwgFile(fromUtf8(folder() + "/fewer.dwg")), eOk);
  const auto style = open<OdDbMlineStyle>(again.getMLStyleDictionary()->getAt(L"Standard"));
  // Compared by name after loading the new file, since the place in the list may differ while the
  // linetype must not.
  EXPECT_EQ(nameOfObject(style->elementAt(0).linetype), L"Fence");
}

// The line has another one as its reactor. Erasing that one forces a change to the record of the
// line, which would otherwise lead to an object that isn't there, but its points must come
// through.
TEST(UnchangedRecords, KeepTheirValuesWhenWhatTheyReferToIsErased) {
  uint64_t line = 0, other = 0;
  {
    OdDbDatabase drawing;
    line = addLine(drawing, 3);
    other = addLine(drawing, 4);
    open<OdDbLine>(drawing.getOdDbObjectId(line), OdDb::kForWrite)
        ->addPersistentReactor(drawing.getOdDbObjectId(other));
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/led.dwg"), false, OdDb::k2018), eOk);
  }
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/led.dwg")), eOk);
  open<OdDbLine>(drawing.getOdDbObjectId(other), OdDb::kForWrite)->erase();
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/led2.dwg"), false, OdDb::k2018), eOk);
  EXPECT_NE(recordOf(read("led2.dwg"), line), recordOf(read("led.dwg"), line));
  ASSERT_EQ(again.readDwgFile(fromUtf8(folder() + "/led2.dwg")), eOk);
  // The line was added with y = 3, so it ends at (1, 3, 0).
  EXPECT_EQ(open<OdDbLine>(again.getOdDbObjectId(line))->endPoint(), OdGePoint3d(1, 3, 0));
}

// Their cells are stored in objects of their own while a file is written.
TEST(UnchangedRecords, TablesStayAndKeepTheirCells) {
  uint64_t line = 0, table = 0;
  {
    OdDbDatabase drawing;
    line = addLine(drawing, 3);
    auto made = std::make_unique<OdDbTable>();
    ASSERT_EQ(made->setGrid({10, 10}, {50}), eOk);
    made->setTextString(0, 0, L"Door");
    ASSERT_EQ(made->makeBlock(drawing), eOk);
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    table = uint64_t(space->appendOdDbEntity(std::move(made))->objectId().handle());
    open<OdDbTable>(drawing.getOdDbObjectId(table), OdDb::kForWrite)
        ->addPersistentReactor(drawing.getOdDbObjectId(line));
    // Lets go of the model space, so that it is no longer open for writing while the file is
    // saved.
    space = {};
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/cells.dwg"), false, OdDb::k2018), eOk);
  }
  OdDbDatabase drawing(false), again(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/cells.dwg")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/cells2.dwg"), false, OdDb::k2018), eOk);
  // Compares whole files record by record. The objects made for the cells while writing must
  // therefore get the same handles and the same content again.
  EXPECT_EQ(recordsOf(read("cells2.dwg")), recordsOf(read("cells.dwg")));
  // The line is a reactor of the table, so the table's record has to change, and its cells must
  // outlast that.
  open<OdDbLine>(drawing.getOdDbObjectId(line), OdDb::kForWrite)->erase();
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/cells3.dwg"), false, OdDb::k2018), eOk);
  EXPECT_NE(recordOf(read("cells3.dwg"), table), recordOf(read("cells.dwg"), table));
  ASSERT_EQ(again.readDwgFile(fromUtf8(folder() + "/cells3.dwg")), eOk);
  EXPECT_EQ(open<OdDbTable>(again.getOdDbObjectId(table))->textString(0, 0), L"Door");
}

// Where a number lies in the record of an object, in bits. 0 if it isn't there.
size_t placeOf(double number, const std::string& objects, const DwgFrame& frame) {
  // Tries each bit from the head up to the references as the start of a 64-bit number. The number
  // is read from a copy of the input, so the loop itself moves on by one bit only. The comparison
  // is exact and the first match wins, so tests need numbers that don't turn up by chance. The
  // result counts from the start of the objects, as setReal expects it.
  for (BitInput at(objects, frame.head, frame.references); at.left() >= 64; at.skip(1))
    if (BitInput(at).real() == number) return at.at();
  return 0;
}

// Another program has measured a dimension in the units of its block.
TEST(UnchangedRecords, ChangedObjectsKeepOtherValues) {
  // 82.55 is 3.25 times 25.4, as if a length in inches had been measured in millimetres. This
  // program wouldn't get that number from the points.
  constexpr double measured = 3.25, inUnits = 82.55;
  uint64_t handle = 0;
  {
    OdDbDatabase drawing;
    auto dimension = std::make_unique<OdDbAlignedDimension>();
    dimension->setXLine2Point({measured, 0, 0});
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    handle = uint64_t(space->appendOdDbEntity(std::move(dimension))->objectId().handle());
    space = {};
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/measured.dwg"), false, OdDb::k2000), eOk);
  }
  std::string file = read("measured.dwg");
  // Overwrites the first place that holds 3.25 and nothing else. The number has to be there, since
  // a result of 0 would lead to the start of the file.
  setReal(file, placeOf(measured, file, frameOf(file, handle)), inUnits);
  setSum(file, frameOf(file, handle));
  std::ofstream(folder() + "/measured.dwg", std::ios::binary) << file;

  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/measured.dwg")), eOk);
  // Saves the drawing anew on each call, so it tells what the file holds after the changes made so
  // far.
  const auto isInFile = [&](double number) {
    EXPECT_EQ(drawing.saveAs(fromUtf8(folder() + "/measured2.dwg"), false, OdDb::k2000), eOk);
    const std::string after = read("measured2.dwg");
    return placeOf(number, after, frameOf(after, handle)) > 0;
  };
  // Opens the dimension anew for each use. It is closed at the end of that statement, before
  // isInFile saves.
  const auto dimension = [&] { return open<OdDbAlignedDimension>(drawing.getOdDbObjectId(handle), OdDb::kForWrite); };
  // A move keeps the distance between the points, so the measurement of the other program still
  // holds and must stay.
  dimension()->transformBy(OdGeMatrix3d::translation({0, 7.5, 0}));
  EXPECT_TRUE(isInFile(7.5));
  EXPECT_TRUE(isInFile(inUnits));
  // This point changes the distance, so the old measurement is no longer true and has to go.
  dimension()->setXLine2Point({9.25, 7.5, 0});
  EXPECT_TRUE(isInFile(9.25));
  EXPECT_FALSE(isInFile(inUnits));
}

// A copy that the program makes for the case that it crashes has the file that the drawing came from.
TEST(UnchangedRecords, GoBackFromRecoveredDrawings) {
  // These drawings hold objects from other programs or of newer kinds, which a rewrite from known
  // values could easily alter.
  for (const char* name : {"newer_kinds/plan", "newer_kinds/table", "foreign_objects/walls", "foreign_objects/proxy"}) {
    const std::string path = std::string("tests/database/") + name + ".dwg";
    OdDbDatabase drawing(false), recovered(false);
    ASSERT_EQ(drawing.readDwgFile(fromUtf8(path)), eOk);
    // Both drawings are saved in the version they came in, so that records can go back as they
    // were.
    const auto version = OdDb::DwgVersion(drawing.originalFileVersion());
    addLine(drawing, 9);
    const auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId());
    // Erases just the first entity. Together with the added line, the copy has to carry both a new
    // object and a missing one.
    for (OdDbObjectId id : space->newIterator()) {
      open<OdDbEntity>(id, OdDb::kForWrite)->erase();
      break;
    }
    ASSERT_EQ(savePacked(drawing, fromUtf8(folder() + "/copy")), eOk);
    ASSERT_EQ(recovered.readDwgFile(fromUtf8(folder() + "/copy")), eOk);
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/f.dwg"), false, version), eOk);
    ASSERT_EQ(recovered.saveAs(fromUtf8(folder() + "/g.dwg"), false, version), eOk);
    // Saving the original drawing and the recovered one must lead to the same records. They are
    // compared one at a time and in both directions, so that a failure names the handle and the
    // kind of difference.
    const auto before = recordsOf(read("f.dwg")), after = recordsOf(read("g.dwg"));
    for (const auto& [handle, record] : before) {
      const auto at = after.find(handle);
      if (at == after.end())
        ADD_FAILURE() << name << " lacks " << std::hex << handle;
      else if (at->second != record)
        ADD_FAILURE() << name << " has another " << std::hex << handle;
    }
    for (const auto& [handle, record] : after)
      if (!before.contains(handle)) ADD_FAILURE() << name << " has also " << std::hex << handle;
  }
}

// Since version 2010 files have the formats elsewhere than DXF.
TEST(UnchangedRecords, ChangedTableStylesKeepTheirFormats) {
  constexpr double height = 6;
  {
    OdDbDatabase drawing;
    const auto style = open<OdDbTableStyle>(drawing.tablestyle(), OdDb::kForWrite);
    // Works on a copy of the cell style, which takes effect once it is handed back with
    // setCellStyle.
    TableCellStyle data = *style->cellStyle(OdDbTableStyle::kData);
    data.format.textHeight = height;
    ASSERT_EQ(style->setCellStyle(data), eOk);
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/style.dwg"), false, OdDb::k2018), eOk);
  }
  OdDbDatabase drawing(false), back(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/style.dwg")), eOk);
  // A reactor changes the record without touching the formats, so the style is written anew and
  // must still have its height of 6.
  open<OdDbTableStyle>(drawing.tablestyle(), OdDb::kForWrite)->addPersistentReactor(drawing.getLayerZeroId());
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/style2.dwg"), false, OdDb::k2018), eOk);
  ASSERT_EQ(back.readDwgFile(fromUtf8(folder() + "/style2.dwg")), eOk);
  EXPECT_EQ(open<OdDbTableStyle>(back.tablestyle())->format(OdDbTableStyle::kData).textHeight, height);
}

// DXF splits long texts, and old files have them in a code page.
TEST(UnchangedRecords, ChangedTextsStayWhole) {
  OdString text;
  // Each part is its number and eight more characters, so the text has 10 * 9 + 90 * 10 = 990.
  // That is more than one piece of 250 characters in DXF. The umlaut and the sharp s aren't ASCII,
  // so they depend on the right encoding.
  for (int i = 0; i < 100; ++i) text += formatText(L"%d größer ", i);
  for (const OdDb::DwgVersion version : {OdDb::k2000, OdDb::k2018}) {
    uint64_t handle = 0;
    {
      OdDbDatabase drawing;
      auto note = std::make_unique<OdDbMText>();
      note->setContents(text);
      auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
      handle = uint64_t(space->appendOdDbEntity(std::move(note))->objectId().handle());
      space = {};
      ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/text.dwg"), false, version), eOk);
    }
    OdDbDatabase drawing(false);
    ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/text.dwg")), eOk);
    // Reads the file into a database of its own, so the text comes from what was stored and not
    // from the note in memory. The checks are EXPECT because a lambda that returns a value can't
    // use ASSERT.
    const auto saved = [&] {
      OdDbDatabase back(false);
      EXPECT_EQ(drawing.saveAs(fromUtf8(folder() + "/text2.dwg"), false, version), eOk);
      EXPECT_EQ(back.readDwgFile(fromUtf8(folder() + "/text2.dwg")), eOk);
      return open<OdDbMText>(back.getOdDbObjectId(handle))->contents();
    };
    const auto note = [&] { return open<OdDbMText>(drawing.getOdDbObjectId(handle), OdDb::kForWrite); };
    // The first change leaves the text alone and still forces a new record. The second one, below,
    // changes the text itself.
    note()->transformBy(OdGeMatrix3d::translation({0, 7, 0}));
    EXPECT_EQ(saved(), text);
    note()->setContents(text + L"end");
    EXPECT_EQ(saved(), text + L"end");
  }
}

// All numbers and texts in the record of an object, with their groups. Also those that DXF lacks.
std::vector<std::string> valuesOf(const std::string& file, uint64_t object) {
  // The order matters: hasAll is set before anything is read, and the head is read before the
  // values of the type, as both go on from the same source. Items that are neither text, bytes,
  // integer nor real are passed over, so references don't count. Reals have six decimals, so 7777
  // in group 140 becomes "140 7777.000000". Of a point only the first coordinate is taken.
  const DwgFile known(file);
  const DwgFrame frame = known.frameOf(known.find(object));
  std::vector<DxfItem> items;
  GroupList groups(items);
  DwgSource source = known.source(frame, groups);
  source.hasAll = true;
  readDwgHead(known, frame, source);
  known.typeOf(frame.type).read(source);
  std::vector<std::string> values;
  for (const DxfItem& item : items) {
    const std::string group = std::to_string(item.group) + ' ';
    if (item.kind == DxfItem::kText || item.kind == DxfItem::kBytes)
      values.push_back(group + std::string(textOf(item)));
    if (item.kind == DxfItem::kInteger) values.push_back(group + std::to_string(item.integer));
    if (item.kind == DxfItem::kReal) values.push_back(group + std::to_string(item.real[0]));
  }
  return values;
}

// A leader with another kind of arrowhead, a multileader with a wide background, a dimension whose block is stretched.
TEST(UnchangedRecords, MovedAndRestyledObjectsKeepTheirValues) {
  const std::string path = "tests/database/foreign_objects/annotations.dwg";
  // Opened here directly, since read looks only in the folder of the test.
  std::ifstream in(path, std::ios::binary);
  const std::string before{std::istreambuf_iterator<char>(in), {}};
  // The move is along y and valuesOf takes only x from a point, so the lists stay equal although
  // the points have moved. The layer is another kind of change that leaves these values alone.
  const auto change = [](OdDbEntity& entity, bool moves) {
    moves ? entity.transformBy(OdGeMatrix3d::translation({0, 7, 0})) : entity.setLayer(L"Notes");
  };
  for (const bool moves : {true, false}) {
    OdDbDatabase drawing(false);
    ASSERT_EQ(drawing.readDwgFile(fromUtf8(path)), eOk);
    OdDbObjectIdArray changed;
    for (const OdRxClass* type : {OdDbLeader::desc(), OdDbMLeader::desc(), OdDbRotatedDimension::desc()})
      changed.append(objectsOfClass(drawing, type));
    ASSERT_EQ(changed.length(), 3);
    for (OdDbObjectId id : changed) change(*open<OdDbEntity>(id, OdDb::kForWrite), moves);
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/annotations.dwg"), false, OdDb::k2010), eOk);
    const std::string after = read("annotations.dwg");
    for (OdDbObjectId id : changed) {
      const auto handle = uint64_t(id.handle());
      // Makes sure that the change has reached the record. The comparison of the values below says
      // little about a record that was merely copied.
      EXPECT_NE(recordOf(after, handle), recordOf(before, handle));
      EXPECT_EQ(valuesOf(after, handle), valuesOf(before, handle)) << moves;
    }
  }
}

// Old files have the names of dictionaries in capitals.
TEST(UnchangedRecords, SettingsOfOldFilesStay) {
  uint64_t setting = 0;
  {
    OdDbDatabase drawing;
    const auto root = drawing.getNamedObjectsDictionary(OdDb::kForWrite);
    const auto settings = root->setAt(L"ACDBVARIABLEDICTIONARY", std::make_unique<OdDbDictionary>());
    const auto hidden = settings->setAt(L"HIDETEXT", std::make_unique<OdDbDictionaryVar>());
    hidden->setValue(L"1");
    setting = uint64_t(hidden->objectId().handle());
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/old.dwg"), false, OdDb::kR14), eOk);
  }
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/old.dwg")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/old2.dwg"), false, OdDb::kR14), eOk);
  // An object that is missing from both files would give two empty strings, and the next
  // comparison would pass without showing anything.
  EXPECT_NE(recordOf(read("old.dwg"), setting), "");
  EXPECT_EQ(recordOf(read("old2.dwg"), setting), recordOf(read("old.dwg"), setting));
}

// Objects made while a FollowsFromFile exists count as derived from the file and aren't saved for
// their own sake. Once something ordinary refers to the block, it is saved together with its
// content.
TEST(UnchangedRecords, DerivedBlocksComeWholeOrNotAtAll) {
  {
    OdDbDatabase drawing;
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/plain.dwg"), false, OdDb::k2018), eOk);
  }
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/plain.dwg")), eOk);
  OdDbObjectId block, line;
  {
    // Ends with this block, so the reference that is added further down is an ordinary object.
    const FollowsFromFile follows(drawing);
    auto record = std::make_unique<OdDbBlockTableRecord>();
    record->setName(L"DERIVED");
    block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record))->objectId();
    line =
        open<OdDbBlockTableRecord>(block, OdDb::kForWrite)->appendOdDbEntity(std::make_unique<OdDbLine>())->objectId();
  }
  // Saves on each call and looks for a record with the handle, so the answer reflects the drawing
  // at that moment.
  const auto isSaved = [&](OdDbObjectId id) {
    EXPECT_EQ(drawing.saveAs(fromUtf8(folder() + "/derived.dwg"), false, OdDb::k2018), eOk);
    return !recordOf(read("derived.dwg"), uint64_t(id.handle())).empty();
  };
  EXPECT_FALSE(isSaved(block));
  auto reference = std::make_unique<OdDbBlockReference>();
  reference->setBlockTableRecord(block);
  open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(reference));
  EXPECT_TRUE(isSaved(block));
  // The line isn't referred to directly. It has to come along because its block does, or the block
  // would be stored without its content.
  EXPECT_TRUE(isSaved(line));
}

// Before version 2000 dimension styles refer to the blocks of their arrowheads by name.
TEST(UnchangedRecords, BlocksOfOldFilesKeepTheirHandles) {
  {
    OdDbDatabase drawing;
    open<OdDbDimStyleTableRecord>(drawing.dimstyle(), OdDb::kForWrite)->setDimblk(L"_Dot");
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/arrows.dwg"), false, OdDb::kR14), eOk);
  }
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/arrows.dwg")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/arrows2.dwg"), false, OdDb::kR14), eOk);
  // The handles are the keys of both maps, so this also fails if a block that was found by its
  // name comes back under another handle.
  EXPECT_EQ(recordsOf(read("arrows2.dwg")), recordsOf(read("arrows.dwg")));
}

// Files of version 2007, which begin with AC1021, are packed in a way of their own and need
// another reader.
std::string sectionIn(const std::string& file, std::string_view name) {
  const bool is2007 = file.starts_with("AC1021");
  return std::string(is2007 ? sectionOf2007(file, name) : sectionOf(file, name));
}

// Packs a file anew from an empty preview, the five sections named here and the changed ones. A
// section in the list of changes replaces the old one or is added. Other sections of the file are
// left out unless they are handed in.
std::string withSections(const std::string& file, std::vector<DwgSection> changed) {
  std::vector<DwgSection> sections = {{"AcDb:Preview", std::string(64, '\0'), 0x400}};
  for (std::string_view name : {"AcDb:Template", "AcDb:Header", "AcDb:Classes", "AcDb:Handles", "AcDb:AcDbObjects"})
    if (std::ranges::find(changed, name, &DwgSection::name) == changed.end())
      sections.push_back({name, sectionIn(file, name)});
  std::ranges::move(changed, std::back_inserter(sections));
  const DwgFile known(file);
  // Version and code page come from the old file, so that the copied sections still match the file
  // around them.
  return known.version() == OdDb::k2007 ? fileOfSections2007(sections, known.codePage())
                                        : fileOfSections(sections, known.version(), known.codePage());
}

// Another program has its own check sum in the first cell.
TEST(UnchangedRecords, ChangedTablesKeepTheirOtherCells) {
  constexpr double sum = 7777;
  uint64_t handle = 0;
  {
    OdDbDatabase drawing;
    auto table = std::make_unique<OdDbTable>();
    table->setGrid({9, 9}, {60, 60});
    table->makeBlock(drawing);
    table->setTextString(0, 0, L"Parts");
    table->setTextString(1, 0, L"12");
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    handle = uint64_t(space->appendOdDbEntity(std::move(table))->objectId().handle());
    space = {};
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/cells.dwg"), false, OdDb::k2018), eOk);
  }
  const std::string file = read("cells.dwg");
  const std::vector<std::string> values = valuesOf(file, handle);
  // The values are in the order of the record, so the first number of group 140 behind this name
  // belongs to it. If the name isn't there, the second search starts at the end and the check
  // below stops the test.
  const auto name = std::ranges::find(values, "300 ACAD_ROUNDTRIP_2008_CELL_CHECKSUM");
  const auto own = std::find_if(name, values.end(), [](const auto& value) { return value.starts_with("140 "); });
  ASSERT_NE(own, values.end());
  std::string objects(sectionIn(file, "AcDb:AcDbObjects"));
  // Drops the group and its space, 4 characters, and looks up the number in the unpacked objects.
  // The frame counts within that section and not within the packed file. The search is exact, so
  // six decimals have to tell the number fully.
  setReal(objects, placeOf(std::stod(own->substr(4)), objects, frameOf(file, handle)), sum);
  setSum(objects, frameOf(file, handle));
  std::ofstream(folder() + "/cells.dwg", std::ios::binary) << withSections(file, {{"AcDb:AcDbObjects", objects}});

  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/cells.dwg")), eOk);
  // Changes a cell other than the first, whose foreign sum must stay as it is.
  open<OdDbTable>(drawing.getOdDbObjectId(handle), OdDb::kForWrite)->setTextString(1, 0, L"34");
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/cells2.dwg"), false, OdDb::k2018), eOk);
  const std::vector<std::string> after = valuesOf(read("cells2.dwg"), handle);
  // The number is turned into text just as in valuesOf, which gives "140 7777.000000".
  EXPECT_TRUE(std::ranges::count(after, "140 " + std::to_string(sum)));
  EXPECT_TRUE(std::ranges::count(after, "1 34"));
}

TEST(UnchangedRecords, MacrosAndFileDependenciesStay) {
  for (const OdDb::DwgVersion version : {OdDb::k2004, OdDb::k2007, OdDb::k2018}) {
    {
      OdDbDatabase drawing;
      ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/macros.dwg"), false, version), eOk);
    }
    // The old file is read completely before it is opened for writing below, which empties it. The
    // contents are mere letters, so they come through only if they are handed on without being
    // understood.
    const std::string own = read("macros.dwg"), macros(5000, 'M'), files(200, 'F');
    std::ofstream(folder() + "/macros.dwg", std::ios::binary)
        << withSections(own, {{"AcDb:FileDepList", files, 256}, {"AcDb:VBAProject", macros, 5120, 0x12345}});
    OdDbDatabase drawing(false);
    ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/macros.dwg")), eOk);
    // Gives the drawing a change, so the sections must come through in a file that isn't just the
    // old one again.
    addLine(drawing, 1);
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/macros2.dwg"), false, version), eOk);
    EXPECT_EQ(sectionIn(read("macros2.dwg"), "AcDb:VBAProject"), macros);
    EXPECT_EQ(sectionIn(read("macros2.dwg"), "AcDb:FileDepList"), files);
  }
}

TEST(UnchangedRecords, UnknownHeaderVariablesStay) {
  {
    OdDbDatabase drawing;
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/header.dwg"), false, OdDb::k2018), eOk);
  }
  const std::string own = read("header.dwg");
  std::string header(sectionOf(own, "AcDb:Header"));
  // This is bit 229, so the number begins at the sixth bit of byte 28 and not at a byte.
  constexpr size_t first = 8 * 28 + 5;  // behind the sizes
  constexpr double value = 5;
  setReal(header, first, value);
  std::ofstream(folder() + "/header.dwg", std::ios::binary) << withSections(own, {{"AcDb:Header", header}});
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/header.dwg")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/header2.dwg"), false, OdDb::k2018), eOk);
  // The variable has no name that the program knows and is kept under "1". If it were missing, at
  // would throw and the test would fail.
  EXPECT_EQ(DwgFile(read("header2.dwg")).header().numbers.at("1"), value);
}

// Other programs show the properties without reading the drawing.
TEST(UnchangedRecords, PropertiesStandApart) {
  OdDbDatabase drawing;
  OdDbDatabaseSummaryInfo info;
  info.title = L"Größe";
  info.subject = L"Plan";
  oddbPutSummaryInfo(info, &drawing);
  for (const OdDb::DwgVersion version : {OdDb::k2004, OdDb::k2018}) {
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/title.dwg"), false, version), eOk);
    const std::string summary(sectionOf(read("title.dwg"), "AcDb:SummaryInfo"));
    // The section is read from its first bit without a known end, so the steps below must match
    // its layout exactly.
    BitInput in(summary, 0, SIZE_MAX);
    // Version 2004 stores a character in one byte, 2018 in two.
    const size_t unit = version == OdDb::k2004 ? 1 : 2;
    // The title has five letters and the length counts the closing zero as well, so it is 6.
    // Skipping 6 characters takes 48 bits in version 2004 and 96 in 2018. The subject Plan then
    // has the length 5.
    EXPECT_EQ(in.int16(), 6);
    in.skip(8 * 6 * unit);
    EXPECT_EQ(in.int16(), 5);
    // With two bytes for a character the low one comes first, so P is found in both versions.
    EXPECT_EQ(in.byte(), 'P');
  }
}

// Gives the data of two boxes a foreign mark and then changes the drawing step by step. The mark
// shows whether data was kept or generated again, since this program wouldn't write it.
TEST(UnchangedRecords, SolidsKeepTheirDataWhenOthersChange) {
  uint64_t solids[2] = {};
  {
    OdDbDatabase drawing;
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    for (uint64_t& handle : solids) {
      auto box = std::make_unique<OdDb3dSolid>();
      ASSERT_EQ(box->createBox(1, 2, 3), eOk);
      handle = uint64_t(space->appendOdDbEntity(std::move(box))->objectId().handle());
    }
    space = {};
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/solids.dwg"), false, OdDb::k2018), eOk);
  }
  // Another program has written its own name into the data.
  const std::string own = read("solids.dwg");
  std::string section(DwgFile(own).bodySection());
  // The new name is as long as the old one, six letters, so sizes and places inside the data
  // remain right. It doesn't contain the old name, so the search always gets further.
  for (size_t at = 0; (at = section.find("tolvex", at)) != section.npos;) section.replace(at, 6, "Others");
  OdDbObjectId block;
  {
    // This drawing only supplies the handle of a model space, which the saved file has to share
    // for the preview to belong there.
    OdDbDatabase drawing;
    block = drawing.getModelSpaceId();
    section = bodySection({section, {}}, {{uint64_t(block.handle()), "a preview"}}, [](uint64_t) { return false; });
  }
  const std::string before = withSections(own, {{"AcDb:AcDsPrototype_1b", section}});
  std::ofstream(folder() + "/solids.dwg", std::ios::binary) << before;

  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/solids.dwg")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/solids2.dwg"), false, OdDb::k2018), eOk);
  const std::string same = read("solids2.dwg");
  EXPECT_EQ(DwgFile(same).bodySection(), section);
  // A colour belongs to the entity and not to its body, so the section with the bodies must stay
  // the same byte for byte.
  open<OdDb3dSolid>(drawing.getOdDbObjectId(solids[0]), OdDb::kForWrite)->setColorIndex(1);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/solids2.dwg"), false, OdDb::k2018), eOk);
  EXPECT_EQ(DwgFile(read("solids2.dwg")).bodySection(), section);
  // Now one body is really new. The other one and the preview are in the same section and must
  // come through its rewriting.
  open<OdDb3dSolid>(drawing.getOdDbObjectId(solids[0]), OdDb::kForWrite)->createBox(5, 5, 5);
  addLine(drawing, 1);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/solids3.dwg"), false, OdDb::k2018), eOk);
  const std::string after = read("solids3.dwg");
  EXPECT_EQ(DwgFile(after).bodyOf(solids[1]), DwgFile(before).bodyOf(solids[1]));
  EXPECT_NE(DwgFile(after).bodyOf(solids[0]), DwgFile(before).bodyOf(solids[0]));
  // A body that is missing would differ from the old one too, so it is checked that there is one.
  EXPECT_FALSE(DwgFile(after).bodyOf(solids[0]).empty());
  EXPECT_NE(DwgFile(after).bodySection().find("a preview"), std::string::npos);

  // Where a solid lies is told apart from its data.
  for (const OdGeMatrix3d& by : {OdGeMatrix3d::rotation(1, {1, 2, 3}), OdGeMatrix3d::translation({7, 8, 9})}) {
    // The second round moves the solid that the first one has already turned, so the changes add
    // up.
    const auto solid = open<OdDb3dSolid>(drawing.getOdDbObjectId(solids[1]), OdDb::kForWrite);
    ASSERT_EQ(solid->transformBy(by), eOk);
    BodyMeasures wanted, found;
    ASSERT_EQ(solid->getMassProp(wanted), eOk);
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/solids4.dwg"), false, OdDb::k2018), eOk);
    // The mark is still there, so the move didn't generate the body again. The measures after
    // loading show that the new position was stored all the same.
    EXPECT_NE(DwgFile(read("solids4.dwg")).bodyOf(solids[1]).find("Others"), std::string_view::npos);
    OdDbDatabase back(false);
    ASSERT_EQ(back.readDwgFile(fromUtf8(folder() + "/solids4.dwg")), eOk);
    ASSERT_EQ(open<OdDb3dSolid>(back.getOdDbObjectId(solids[1]))->getMassProp(found), eOk);
    EXPECT_NEAR(found.centroid.distanceTo(wanted.centroid), 0, 1e-9);
    EXPECT_NEAR(found.moments[0], wanted.moments[0], 1e-6);
  }

  // Files of version 2010 have the data with the solid. The first one gets them here as another program would write
  // them.
  {
    OdDbDatabase older(false);
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/older.dwg"), false, OdDb::k2010), eOk);
    ASSERT_EQ(older.readDwgFile(fromUtf8(folder() + "/older.dwg")), eOk);
    // The copy brings the data with the foreign mark into the drawing of version 2010, so the file
    // saved next holds it within the record of the solid.
    open<OdDb3dSolid>(older.getOdDbObjectId(solids[1]), OdDb::kForWrite)
        ->copyFrom(open<OdDb3dSolid>(drawing.getOdDbObjectId(solids[1])).get());
    ASSERT_EQ(older.saveAs(fromUtf8(folder() + "/older.dwg"), false, OdDb::k2010), eOk);
  }
  OdDbDatabase older(false), back(false);
  BodyMeasures wanted, found;
  ASSERT_EQ(older.readDwgFile(fromUtf8(folder() + "/older.dwg")), eOk);
  {
    const auto solid = open<OdDb3dSolid>(older.getOdDbObjectId(solids[1]), OdDb::kForWrite);
    ASSERT_EQ(solid->transformBy(OdGeMatrix3d::translation({1, 1, 1})), eOk);
    ASSERT_EQ(solid->getMassProp(wanted), eOk);
  }
  ASSERT_EQ(older.saveAs(fromUtf8(folder() + "/older2.dwg"), false, OdDb::k2010), eOk);
  // In this version the data is found among the values of the solid itself, so valuesOf is
  // searched and not the section of bodies.
  const std::vector<std::string> values = valuesOf(read("older2.dwg"), solids[1]);
  EXPECT_TRUE(std::ranges::any_of(values, [](const auto& value) { return value.find("Others") != value.npos; }));
  ASSERT_EQ(back.readDwgFile(fromUtf8(folder() + "/older2.dwg")), eOk);
  ASSERT_EQ(open<OdDb3dSolid>(back.getOdDbObjectId(solids[1]))->getMassProp(found), eOk);
  EXPECT_NEAR(found.centroid.distanceTo(wanted.centroid), 0, 1e-9);
}

// Programs that don't know a class show the picture that such an entity brings along.
struct NewerKind {
  // Name within the folder of newer kinds, without its ending.
  const wchar_t* file;
  // The drawing is saved in this version, and its entity has to bring a picture there.
  OdDb::DwgVersion version;
  const OdRxClass* type;
  double corner[3];  // after it was moved up by 7
};

// An entity without a picture gives an empty string. The place is counted in bits and needn't
// begin a byte, so the bytes are read through a BitInput and not cut out of the objects.
std::string pictureIn(const std::string& drawing, OdDbObjectId id) {
  const DwgFile file(drawing);
  const DwgFrame frame = file.frameOf(file.find(uint64_t(id.handle())));
  std::string picture(frame.pictureSize, '\0');
  BitInput(file.objects(), frame.pictureAt, frame.references).bytes(picture.data(), picture.size());
  return picture;
}

TEST(UnchangedRecords, BringPicturesOfNewerKinds) {
  const NewerKind kinds[] = {{L"plan", OdDb::k2004, OdDbMLeader::desc(), {0, 0, 7}},
                             {L"table", OdDb::k2000, OdDbTable::desc(), {30, 0, 7}}};
  for (const NewerKind& kind : kinds) {
    OdDbDatabase drawing(false);
    ASSERT_EQ(drawing.readDwgFile(OdString(L"tests/database/newer_kinds/") + kind.file + L".dwg"), eOk);
    const OdDbObjectIdArray ids = objectsOfClass(drawing, kind.type);
    ASSERT_EQ(ids.length(), 1);
    // All corners had z = 0 before, so a 7 behind x and y can only come from a picture that has
    // moved along.
    open<OdDbEntity>(ids[0], OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({0, 0, 7}));
    ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/d.dwg"), false, kind.version), eOk);
    const std::string picture = pictureIn(read("d.dwg"), ids[0]);
    // Looks for the three coordinates as 24 bytes in a row, just as they lie in memory.
    EXPECT_NE(picture.find({reinterpret_cast<const char*>(kind.corner), sizeof kind.corner}), picture.npos);
    EXPECT_NE(picture.find("note"), picture.npos);
  }
}

// The picture of a wipeout from another program moves with it, and is dropped if it no longer fits.
TEST(UnchangedRecords, MovePicturesOfWipeouts) {
  // The test saves over this file, so it works on a copy. copy_file fails if the target exists
  // already, which is why the folder has to be new.
  std::filesystem::copy_file("tests/database/newer_kinds/wipeout.dwg", folder() + "/w.dwg");
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.readDwgFile(fromUtf8(folder() + "/w.dwg")), eOk);
  const OdDbObjectIdArray ids = objectsOfClass(drawing, OdDbWipeout::desc());
  ASSERT_EQ(ids.length(), 1);
  const std::string before = pictureIn(read("w.dwg"), ids[0]);
  // Each call adds its change to the ones before and returns the picture as it stands in the file
  // afterwards.
  const auto savedAfter = [&](const OdGeMatrix3d& change) {
    open<OdDbEntity>(ids[0], OdDb::kForWrite)->transformBy(change);
    EXPECT_EQ(drawing.saveAs(fromUtf8(folder() + "/w.dwg"), false, OdDb::k2018), eOk);
    return pictureIn(read("w.dwg"), ids[0]);
  };
  const std::string moved = savedAfter(OdGeMatrix3d::translation({5, 6, 7}));
  constexpr size_t headSize = 8;
  // Row by row, with the move by 5, 6 and 7 at the end of the first three rows.
  const double matrix[] = {1, 0, 0, 5, 0, 1, 0, 6, 0, 0, 1, 7, 0, 0, 0, 1};
  const std::string start(reinterpret_cast<const char*>(matrix), sizeof matrix);
  ASSERT_GT(before.size(), headSize);
  // The picture keeps its own head of 8 bytes and then gets another head, the matrix and its old
  // content. So the matrix begins at 16 and the content follows it unchanged.
  EXPECT_EQ(moved.find(start + before.substr(headSize)), 2 * headSize);
  // The matrix has 16 * 8 = 128 bytes, and two parts of 8 bytes are added, one before it and one
  // behind the old content. A picture of 100 bytes grows to 244.
  EXPECT_EQ(moved.size(), before.size() + start.size() + 2 * headSize);
  // Scaling doesn't keep the old picture, and no other one is stored in its place.
  EXPECT_EQ(savedAfter(OdGeMatrix3d::scaling(2)), "");
}

// Programs that only know numbered colours use the nearest one.
TEST(UnchangedRecords, TellTheNumberBesideAnExactColor) {
  OdDbDatabase drawing;
  // Close to pure red but not equal to it, so the exact colour and the nearest number, 1, can be
  // told apart.
  const OdCmEntityColor red(254, 1, 1);
  const uint64_t line = addLine(drawing, 1);
  open<OdDbLine>(drawing.getOdDbObjectId(line), OdDb::kForWrite)->setColor(red);
  open<OdDbDimStyleTableRecord>(drawing.dimstyle(), OdDb::kForWrite)->setDimclrd(red);
  ASSERT_EQ(drawing.saveAs(fromUtf8(folder() + "/e.dwg"), false, OdDb::k2004), eOk);
  const std::string file = read("e.dwg");
  const auto has = [&](uint64_t object, const std::string& value) {
    return std::ranges::count(valuesOf(file, object), value) > 0;
  };
  EXPECT_TRUE(has(line, "62 1"));
  // The exact colour has one byte for each part, 254, 1 and 1, which makes 0xFE0101 or 16646401.
  EXPECT_TRUE(has(line, "420 " + std::to_string(0xFE0101)));
  // The dimension style stores the whole colour value and not only the three parts. It is compared
  // as a signed number, because its highest bit may be set.
  EXPECT_TRUE(has(uint64_t(drawing.dimstyle().handle()), "426 " + std::to_string(int32_t(red.color()))));
}

}  // namespace
