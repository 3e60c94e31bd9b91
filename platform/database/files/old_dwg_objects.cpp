/*
 * Turns the binary fields of entities, table records and header variables in old drawings into DXF
 * groups. Short functions call the methods of OldDwgReader field by field. A read starts where the
 * last one ended, so the order of the calls is the layout in the file, and a field dropped or
 * moved would spoil what follows it. Optional fields have a bit that tells whether they are
 * stored. Two tables hand out the functions for entities and records, while readOldDwgVariables()
 * walks through the header until the count of variables ends it.
 */
#include "database/files/old_dwg_objects.h"

#include "database/files/dwg_objects.h"

// A field whose bit is unset takes no room in the file, so nothing is read and 0 comes back. With
// group 0 the value is read, to get past it, but no group is written.
int OldDwgReader::byte(int group, unsigned bit) {
  if (!has(bit)) return 0;
  const int value = source.data.byte();
  if (group) source.groups.integer(group, value);
  return value;
}

int OldDwgReader::int16(int group, unsigned bit) {
  if (!has(bit)) return 0;
  // The cast brings back the sign: 0xFFFF becomes -1, not 65535.
  const int value = int16_t(source.data.int16());
  if (group) source.groups.integer(group, value);
  return value;
}

void OldDwgReader::real(int group, unsigned bit) {
  if (has(bit)) source.groups.real(group, source.data.real());
}

void OldDwgReader::angle(int group, unsigned bit) {
  // Angles are stored in radians and written in degrees, so a stored pi/2 gives 90.
  if (has(bit)) source.groups.real(group, source.data.real() / (OdaPI / 180));
}

void OldDwgReader::text(int group, unsigned bit) {
  if (!has(bit)) return;
  // The length comes first, as 16 bits, and is read before the call takes that many bytes. This
  // happens for group 0 too, since the next field starts after the text.
  const std::string_view text = source.plainText(source.data, source.data.int16());
  if (group) source.groups.text(group, text);
}

void OldDwgReader::fixedText(int group, size_t size) { source.groups.text(group, source.plainText(source.data, size)); }

void OldDwgReader::point2d(int group, unsigned bit) {
  if (!has(bit)) return;
  const double x = source.data.real(), axes[] = {x, source.data.real()};
  source.groups.point(group, axes, 2);
}

// Reads two coordinates but writes three: Z is the height the source holds for the whole entity.
void OldDwgReader::flatPoint(int group, unsigned bit) {
  if (!has(bit)) return;
  const double x = source.data.real(), axes[] = {x, source.data.real(), source.height};
  source.groups.point(group, axes, 3);
}

void OldDwgReader::spatialPoint(int group, unsigned bit) {
  if (!has(bit)) return;
  double axes[3];
  for (double& axis : axes) axis = source.data.real();
  source.groups.point(group, axes, 3);
}

// Corrects a point already written: the height replaces Z in the items of group 10, so
// flatPoint(10) must come before this call. Without the bit, the Z from flatPoint() stays.
void OldDwgReader::centerHeight(unsigned bit) {
  if (!has(bit)) return;
  const double height = source.data.real();
  for (DxfItem& item : source.groups.items) {
    if (item.group == 10) item.real[2] = height;
  }
}

// The file refers to a record by its number in a table, where DXF uses its name. If no name is
// found, the number has still been read but the group is left out.
void OldDwgReader::name(int group, OldTable table, unsigned bit) {
  if (!has(bit)) return;
  const std::string_view name = source.records.nameOf(oldRecord(table, source.data.int16()));
  if (!name.empty()) source.groups.text(group, name);
}

namespace {

using Reader = OldDwgReader;

// ---- Entities ----

void line(Reader& f) { f.point(10), f.point(11), f.spatialPoint(210, 1); }
void point(Reader& f) { f.point(10), f.spatialPoint(210, 1), f.angle(50, 2); }
void circle(Reader& f) { f.flatPoint(10), f.real(40), f.spatialPoint(210, 1), f.centerHeight(2); }
void arc(Reader& f) {
  f.flatPoint(10), f.real(40), f.angle(50), f.angle(51), f.spatialPoint(210, 1), f.centerHeight(2);
}
void solid(Reader& f) { f.flatPoint(10), f.flatPoint(11), f.flatPoint(12), f.flatPoint(13), f.spatialPoint(210, 1); }

void shape(Reader& f) {
  f.flatPoint(10), f.real(40);
  // Releases are given times ten, so since(20) means release 2 or later and since(100) release 10
  // or later. The later layout has the number before the angle and makes the angle optional.
  if (f.since(20)) {
    f.byte(75), f.angle(50, 1), f.byte(0, 2), f.real(41, 4), f.angle(51, 8);
  } else {
    f.angle(50), f.int16(75);
  }
}

// Like OldDwgReader::name(), but the style number takes one byte here. Reading it with name()
// would take two and shift the fields behind it.
void style(Reader& f, unsigned bit) {
  if (!f.has(bit)) return;
  const std::string_view name = f.source.records.nameOf(oldRecord(kStyles, f.source.data.byte()));
  if (!name.empty()) f.source.groups.text(7, name);
}

void text(Reader& f) {
  f.flatPoint(10), f.real(40);
  // Before release 2 this angle directly follows the height and depends on no bit. The optional
  // one further on has bit 4.
  if (!f.since(20)) f.angle(51);
  f.text(1), f.angle(50, 1), f.real(41, 2), f.angle(51, 4), style(f, 8), f.byte(71, 16), f.byte(72, 32);
  f.flatPoint(11, 64), f.spatialPoint(210, 128), f.byte(73, 256);
}

// The part that ATTDEF and ATTRIB share. The fields resemble those of text(), but each bit is one
// place higher, such as 2 instead of 1 for the angle, and the last group is 74 instead of 73.
void attribute(Reader& f) {
  f.text(2), f.byte(70), f.angle(50, 2), f.real(41, 4), f.angle(51, 8), style(f, 16), f.byte(71, 32), f.byte(72, 64);
  f.flatPoint(11, 128), f.spatialPoint(210, 256), f.byte(74, 512);
}
void attributeDefinition(Reader& f) { f.flatPoint(10), f.real(40), f.text(1), f.text(3), attribute(f); }
void attributeOfInsert(Reader& f) { f.flatPoint(10), f.real(40), f.text(1), attribute(f); }

void loadedShapes(Reader& f) { f.text(); }

void block(Reader& f) {
  // The oldest layout begins with the name. Later ones have it at the end, behind bit 4.
  if (!f.since(20)) f.text(2);
  f.flatPoint(10), f.text(1, 2), f.text(2, 4);
}

void insert(Reader& f) {
  // Before release 2 the block is given by name and the scales and angle are always stored. Later
  // it is given by number, and each of those values has a bit.
  if (!f.since(20)) return f.text(2), f.flatPoint(10), f.real(41), f.real(42), f.angle(50);
  f.name(2, kBlocks), f.flatPoint(10), f.real(41, 1), f.real(42, 2), f.angle(50, 4), f.real(43, 8);
  f.int16(70, 16), f.int16(71, 32), f.real(44, 64), f.real(45, 128), f.spatialPoint(210, 256);
}

// The entities between a start marker and this one are repeated in rows and columns.
void endOfRepeat(Reader& f) { f.int16(70), f.int16(71), f.real(44), f.real(45); }

// For types with no fields of their own to read, such as SEQEND, and for places in the tables that
// have no name.
void none(Reader&) {}

void polyline(Reader& f) {
  f.byte(70, 1), f.real(40, 2), f.real(41, 4), f.spatialPoint(210, 8), f.int16(71, 16), f.int16(72, 32);
  f.int16(73, 64), f.int16(74, 128), f.int16(75, 256);
}

void vertex(Reader& f) {
  constexpr unsigned hasNoPlace = 0x4000;
  // This bit works the other way round: when set, the point is missing. In dimension() the same
  // bit announces group 210.
  if (!f.has(hasNoPlace)) f.flatPoint(10);
  f.real(40, 1), f.real(41, 2), f.real(42, 4), f.byte(70, 8), f.angle(50, 16);
  f.int16(71, 32), f.int16(72, 64), f.int16(73, 128), f.int16(74, 256);
}

// Before release 10, a flag states for each point whether it has a Z coordinate.
void ownPoint(Reader& f, int group, unsigned bit) { f.has(bit) ? f.spatialPoint(group) : f.flatPoint(group); }

// The same bit changes its meaning at release 10: before it, bit 1 says that the first point has a
// Z, while in line() it says that group 210 follows.
void spatialLine(Reader& f) { f.since(100) ? line(f) : (ownPoint(f, 10, 1), ownPoint(f, 11, 2)); }

void face(Reader& f) {
  // From release 10 all four points are read alike and bit 1 stands for group 70, no longer for
  // the Z of the first point. The cast to void is needed because int16() returns a value and this
  // function does not.
  if (f.since(100)) return f.point(10), f.point(11), f.point(12), f.point(13), void(f.int16(70, 1));
  ownPoint(f, 10, 1), ownPoint(f, 11, 2), ownPoint(f, 12, 4), ownPoint(f, 13, 8);
}

void dimension(Reader& f) {
  // From release 10 these points have their own Z, before it they take the height of the entity.
  // Groups 11 and 16 are flat in all releases, so they don't go through here.
  const auto point = [&](int group, unsigned bit = 0) {
    if (f.since(100))
      f.spatialPoint(group, bit);
    else
      f.flatPoint(group, bit);
  };
  f.name(2, kBlocks), point(10), f.flatPoint(11), f.point2d(12, 1), f.byte(70, 2), f.text(1, 4);
  point(13, 8), point(14, 16), point(15, 32), f.flatPoint(16, 64), f.real(40, 128);
  f.angle(50, 256), f.angle(52, 512), f.angle(53, 1024), f.spatialPoint(210, 0x4000), f.name(3, kDimstyles, 0x8000);
}

// Group 68 is not read from the file. It gets the constant 1, which in DXF marks a viewport as on.
void viewport(Reader& f) { f.spatialPoint(10), f.real(40), f.real(41), f.int16(69), f.source.groups.integer(68, 1); }

// ---- Records ----

void layer(Reader& f) { f.int16(62), f.name(6, kLinetypes); }

void textStyle(Reader& f) {
  f.real(40), f.real(41), f.angle(50), f.byte(71), f.real(42), f.fixedText(3, 64), f.fixedText(4, 64);
}

void linetype(Reader& f) {
  f.fixedText(3, 48), f.byte(72);
  const int dashes = f.byte(73);
  f.real(40);
  // The number of dashes comes from the file and may be wrong, so the loop also ends once the
  // source has run past its data.
  for (int i = 0; i < dashes && !f.source.isOverrun(); ++i) f.real(49);
}

void view(Reader& f) {
  f.real(40), f.point2d(10), f.real(41);
  // Before release 10 a view ends here, with only its size and center. Reading on would take bytes
  // that don't belong to these fields.
  if (!f.since(100)) return;
  f.spatialPoint(11), f.int16(), f.spatialPoint(12), f.int16(71), f.real(42), f.real(43), f.real(44), f.angle(50);
}

void coordinateSystem(Reader& f) { f.spatialPoint(10), f.spatialPoint(11), f.spatialPoint(12); }

// UCSICON: the two bits are swapped.
void icon(Reader& f) {
  const int bits = f.int16();
  // Bit 0 moves to bit 1 and the other way round: 1 becomes 2, 2 becomes 1, while 0 and 3 stay as
  // they are.
  f.source.groups.integer(74, (bits & 1) << 1 | (bits >> 1 & 1));
}

void modelView(Reader& f) {
  f.point2d(10), f.point2d(11), f.spatialPoint(17), f.spatialPoint(16), f.angle(51), f.real(40), f.point2d(12);
  for (int group = 41; group <= 44; ++group) f.real(group);
  // icon() stands between 73 and 75 because it reads the field stored there and writes it as group
  // 74.
  f.int16(71), f.int16(72), f.int16(73), icon(f), f.int16(75), f.int16(76), f.int16(77), f.int16(78);
  f.angle(50), f.point2d(13), f.point2d(14), f.point2d(15);
}

void dimensionStyle(Reader& f) {
  for (int group = 40; group <= 48; ++group) f.real(group);
  for (int group = 140; group <= 145; ++group) f.real(group);
  for (int group = 71; group <= 78; ++group) f.byte(group);
  for (int group = 170; group <= 175; ++group) f.byte(group);
  for (int group = 3; group <= 6; ++group) f.fixedText(group, 16);
  // Groups 146 and 147 are not read along with 140 to 145 because they are stored at the very end,
  // after a byte that is passed over.
  f.fixedText(7, 66), f.int16(176), f.int16(177), f.int16(178), f.byte(), f.real(146), f.real(147);
}

// ---- Header variables ----

class Variables {
 public:
  // Writes a variable as DXF does: its name in group 9, then the value. `values_` reads from the
  // same source as `source_`, so pass() and the methods that read directly move the place for
  // both.
  Variables(DwgSource& source, int release, size_t count)
      : source_(source), values_(source, release), release_(release), count_(count) {}

  bool since(int release) const { return release_ >= release; }
  // The comparison is strict: with 74 variables, hasMoreThan(74) is false, and what begins with
  // the 75th is not read.
  bool hasMoreThan(size_t count) const { return count_ > count; }
  // Steps over stored values that are not written. skip() counts in bits, hence the factor 8.
  void pass(size_t bytes) { source_.data.skip(8 * bytes); }
  void byte(std::string_view name) { begin(name), values_.byte(70); }
  void int16(std::string_view name) { begin(name), values_.int16(70); }
  void real(std::string_view name) { begin(name), values_.real(40); }
  void angle(std::string_view name) { begin(name), values_.angle(50); }
  void point2d(std::string_view name) { begin(name), values_.point2d(10); }
  void point(std::string_view name) { begin(name), values_.spatialPoint(10); }
  void text(std::string_view name, size_t size) { begin(name), values_.fixedText(1, size); }
  void record(std::string_view name, int group, OldTable table) { begin(name), values_.name(group, table); }
  void linetype(std::string_view name);
  void time(std::string_view name);
  void codePage(std::string_view name);

 private:
  // The name with its "$" is put together in a temporary string, so keep() takes it before the
  // group refers to it.
  void begin(std::string_view name) { source_.groups.text(9, source_.groups.keep("$" + std::string(name))); }

  DwgSource& source_;
  OldDwgReader values_;
  const int release_;
  const size_t count_;
};

void Variables::linetype(std::string_view name) {
  begin(name);
  const int number = int16_t(source_.data.int16());
  constexpr int byBlock = 32766, byBlockOfOldest = 0xFE;
  // A linetype found in the table comes first. Otherwise the number for "by block" is 32766 from
  // release 11 and 254 before, and any other number becomes BYLAYER, so the variable always gets a
  // value.
  const std::string_view known = source_.records.nameOf(oldRecord(kLinetypes, unsigned(number)));
  const bool isByBlock = number == (since(110) ? byBlock : byBlockOfOldest);
  source_.groups.text(6, !known.empty() ? known : isByBlock ? "BYBLOCK" : "BYLAYER");
}

void Variables::time(std::string_view name) {
  begin(name);
  // The days are read first, then the milliseconds of the day. For 2448000 and 43200000 the result
  // is 2448000.5, that is, half a day later.
  const double days = source_.data.int32(), milliseconds = source_.data.int32();
  constexpr double ofDay = 86400e3;
  source_.groups.real(40, days + milliseconds / ofDay);
}

void Variables::codePage(std::string_view name) {
  begin(name);
  source_.groups.text(3, source_.groups.keep(utf8(codePageOfNumber(source_.data.int16()))));
}

void viewVariables(Variables& f) {
  const bool isFirst = !f.since(20), since100 = f.since(100);
  f.point("INSBASE"), f.pass(isFirst ? 6 : 2), f.point("EXTMIN"), f.point("EXTMAX"), f.point2d("LIMMIN");
  f.point2d("LIMMAX"), f.point("VIEWCTR"), f.real("VIEWSIZE"), f.int16("SNAPMODE");
  // From release 10 the snap settings still take up room but are not written. The 44 bytes are
  // those of the five variables in the other branch: 16 + 16 + 8 + 2 + 2.
  if (isFirst || since100) {
    f.pass(isFirst ? 8 : 44);
  } else {
    f.point2d("SNAPUNIT"), f.point2d("SNAPBASE"), f.angle("SNAPANG"), f.int16("SNAPSTYL"), f.int16("SNAPISOPAIR");
  }
  f.int16("GRIDMODE");
  // Likewise, 16 bytes are the two reals of GRIDUNIT.
  if (isFirst || since100)
    f.pass(isFirst ? 8 : 16);
  else
    f.point2d("GRIDUNIT");
}

void drawingVariables(Variables& f) {
  const bool isFirst = !f.since(20);
  f.int16("ORTHOMODE"), f.int16("REGENMODE"), f.int16("FILLMODE");
  if (!isFirst) f.int16("QTEXTMODE"), f.int16("DRAGMODE"), f.real("LTSCALE");
  f.real("TEXTSIZE"), f.real("TRACEWID"), f.record("CLAYER", 8, kLayers);
  if (f.since(110)) {
    // The same 24 bytes as in the other branch, 10 + 2 + 2 + 10, but from release 11 two variables
    // in the middle are written.
    f.pass(10), f.int16("PSLTSCALE"), f.int16("TREEDEPTH"), f.pass(10);
  } else {
    f.pass(isFirst ? 274 : 24);
  }
  f.int16("LUNITS"), f.int16("LUPREC");
  if (isFirst) f.pass(4);
  f.int16("AXISMODE"), f.point2d("AXISUNIT"), f.real("SKETCHINC"), f.real("FILLETRAD");
}

void firstDimensionVariables(Variables& f) {
  for (const char* name :
       {"DIMSCALE", "DIMASZ", "DIMEXO", "DIMDLI", "DIMEXE", "DIMTP", "DIMTM", "DIMTXT", "DIMCEN", "DIMTSZ"})
    f.real(name);
  for (const char* name : {"DIMTOL", "DIMLIM", "DIMTIH", "DIMTOH", "DIMSE1", "DIMSE2", "DIMTAD"}) f.byte(name);
}

void currentVariables(Variables& f) {
  // DIMZIN would belong to firstDimensionVariables(), but it is stored here, among the variables
  // present only if there are more than 83.
  f.byte("DIMZIN"), f.real("DIMRND"), f.real("DIMDLE"), f.text("DIMBLK", 33), f.pass(2), f.int16("COORDS");
  f.int16("CECOLOR"), f.linetype("CELTYPE");
  for (const char* name : {"TDCREATE", "TDUPDATE", "TDINDWG", "TDUSRTIMER"}) f.time(name);
  f.int16("USRTIMER"), f.int16("FASTZOOM"), f.int16("SKPOLY"), f.pass(14), f.angle("ANGBASE"), f.int16("ANGDIR");
}

void surfaceVariables(Variables& f) {
  f.pass(10), f.codePage("DWGCODEPAGE"), f.point("UCSORG"), f.point("UCSXDIR"), f.point("UCSYDIR"), f.pass(58);
  f.byte("DIMTOFL"), f.text("DIMBLK1", 33), f.text("DIMBLK2", 33), f.byte("DIMSAH"), f.byte("DIMTIX");
  f.byte("DIMSOXD"), f.real("DIMTVP"), f.pass(43);
  for (const char* name : {"SURFU", "SURFV", "SURFTYPE", "SURFTAB1", "SURFTAB2"}) f.int16(name);
  f.pass(10), f.int16("FLATLAND"), f.int16("SPLINETYPE"), f.pass(4);
}

// Dimension variables such as DIMTFAC and DIMGAP appear among those for paper space because that
// is where they are stored.
void paperVariables(Variables& f) {
  f.pass(19);
  for (const char* name : {"DIMCLRD", "DIMCLRE", "DIMCLRT", "SHADEDGE", "SHADEDIF"}) f.int16(name);
  f.pass(2), f.int16("UNITMODE"), f.pass(160), f.real("DIMTFAC");
  f.point("PUCSORG"), f.point("PUCSXDIR"), f.point("PUCSYDIR"), f.pass(2), f.int16("TILEMODE"), f.int16("PLIMCHECK");
  f.pass(2), f.point("PEXTMIN"), f.point("PEXTMAX"), f.point2d("PLIMMIN"), f.point2d("PLIMMAX"), f.point("PINSBASE");
  f.pass(10), f.int16("MAXACTVP"), f.real("DIMGAP"), f.real("PELEVATION");
}

// Each release added variables at the end.
void variables(Variables& f) {
  // These two groups are read whatever the count is. Their layout depends on the release alone.
  viewVariables(f), drawingVariables(f);
  if (!f.hasMoreThan(0)) return;
  f.int16("AUNITS"), f.int16("AUPREC"), f.record("TEXTSTYLE", 7, kStyles), f.int16("OSMODE"), f.int16("ATTMODE");
  f.text("MENU", 15), firstDimensionVariables(f);
  if (!f.hasMoreThan(74)) return;
  f.byte("LIMCHECK"), f.pass(46), f.real("ELEVATION"), f.real("THICKNESS"), f.point("VIEWDIR"), f.pass(146);
  f.int16("BLIPMODE");
  if (!f.hasMoreThan(83)) return;
  currentVariables(f);
  if (!f.hasMoreThan(101)) return;
  f.int16("PDMODE"), f.real("PDSIZE"), f.real("PLINEWID");
  // Each limit is the number of variables before the step. The three just read lead from 101 to
  // 104, and the ten USERI and USERR below lead to 114. A file with 104 variables therefore ends
  // here.
  if (!f.hasMoreThan(104)) return;
  for (const char* name : {"USERI1", "USERI2", "USERI3", "USERI4", "USERI5"}) f.int16(name);
  for (const char* name : {"USERR1", "USERR2", "USERR3", "USERR4", "USERR5"}) f.real(name);
  if (!f.hasMoreThan(114)) return;
  f.byte("DIMALT"), f.byte("DIMALTD"), f.byte("DIMASO"), f.byte("DIMSHO"), f.text("DIMPOST", 16);
  f.text("DIMAPOST", 16);
  if (!f.hasMoreThan(120)) return;
  f.real("DIMALTF"), f.real("DIMLFAC");
  if (!f.hasMoreThan(122)) return;
  f.int16("SPLINESEGS"), f.int16("SPLFRAME"), f.int16("ATTREQ"), f.int16("ATTDIA"), f.real("CHAMFERA");
  f.real("CHAMFERB"), f.int16("MIRRTEXT");
  if (!f.hasMoreThan(129)) return;
  surfaceVariables(f);
  if (!f.hasMoreThan(158)) return;
  f.pass(10), f.int16("WORLDVIEW");
  if (!f.hasMoreThan(160)) return;
  paperVariables(f);
  if (f.hasMoreThan(204)) f.int16("VISRETAIN");
}

}  // namespace

std::span<const OldDwgClass> oldDwgEntities() {
  // An entry has no number but its position, so the empty and unnamed ones must stay: LINE is at
  // 1, INSERT at 14. Names can't replace positions, as LINE is also at 21 and INSERT at 6, with
  // other layouts. Being static, the table outlives the call, which the returned span requires.
  static constexpr OldDwgClass entities[] = {{},
                                             {"LINE", line},
                                             {"POINT", point},
                                             {"CIRCLE", circle},
                                             {"SHAPE", shape},
                                             {"", none},
                                             {"INSERT", endOfRepeat},
                                             {"TEXT", text},
                                             {"ARC", arc},
                                             {"TRACE", solid},
                                             {"", loadedShapes},
                                             {"SOLID", solid},
                                             {"BLOCK", block},
                                             {"ENDBLK", none},
                                             {"INSERT", insert},
                                             {"ATTDEF", attributeDefinition},
                                             {"ATTRIB", attributeOfInsert},
                                             {"SEQEND", none},
                                             {"", none},
                                             {"POLYLINE", polyline},
                                             {"VERTEX", vertex},
                                             {"LINE", spatialLine},
                                             {"3DFACE", face},
                                             {"DIMENSION", dimension},
                                             {"VIEWPORT", viewport}};
  return entities;
}

std::span<const OldDwgClass> oldDwgRecords() {
  // Position counts here too: LAYER is at 1, DIMSTYLE at 8. Block records and APPID have no fields
  // to read here.
  static constexpr OldDwgClass records[] = {{"BLOCK_RECORD", none}, {"LAYER", layer}, {"STYLE", textStyle},
                                            {"LTYPE", linetype},    {"VIEW", view},   {"UCS", coordinateSystem},
                                            {"VPORT", modelView},   {"APPID", none},  {"DIMSTYLE", dimensionStyle}};
  return records;
}

// The source must stand at the first variable, INSBASE, since reading starts at its current place.
// `release` selects the layout and `count` how far the reading goes.
void readOldDwgVariables(DwgSource& source, int release, size_t count) {
  Variables reader(source, release, count);
  variables(reader);
}
