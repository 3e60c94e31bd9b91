// Non-graphical objects in .dwg files: definitions, styles and settings (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

// `hasMerging`: since version 2000, dictionaries store how duplicate names are handled.
void entriesOfDictionary(DwgReader&, bool hasMerging), entriesOfDictionary(DwgWriter&, bool hasMerging);
void dictionary(auto& f) { entriesOfDictionary(f, f.since(OdDb::k2000)); }
void dictionaryWithDefault(auto& f) {
  f.subclass("AcDbDictionary"), entriesOfDictionary(f, true);
  f.subclass("AcDbDictionaryWithDefault"), f.hardPointer(340);
}

void extensionRecord(DwgReader&), extensionRecord(DwgWriter&);

void membersOfGroup(DwgReader&), membersOfGroup(DwgWriter&);
void group(auto& f) { f.text(300), f.int16(70), f.int16(71), membersOfGroup(f); }

void drawOrder(DwgReader&), drawOrder(DwgWriter&);

void idBuffer(auto& f) {
  f.byte();
  for (int ids = f.countOf(330); f.more(ids);) f.softPointer(330, kWithNull);
}

// Objects stored as lists of DXF groups. Each value is stored with its type, as unsupported classes may use group codes
// with other types.
void readGroups(DwgReader&);
void writeGroups(DwgWriter&);

void placeholder(auto&) {}
void dictionaryVariable(auto& f) { f.subclass("DictionaryVariables"), f.byte(280), f.text(1); }

void imageDefinition(auto& f) { f.int32(90), f.point2d(10), f.text(1), f.bit(280), f.byte(281), f.point2d(11); }
inline void ownerOfReactor(DwgReader& f) { f.source.groups.handle(330, f.source.owner); }
inline void ownerOfReactor(DwgWriter&) {}
void imageReactor(auto& f) { f.int32(90), ownerOfReactor(f); }
void underlayDefinition(auto& f) { f.subclass("AcDbUnderlayDefinition"), f.text(1), f.text(2); }
void imageSettings(auto& f) { f.int32(90), f.int16(70), f.int16(71), f.int16(72); }
void wipeoutSettings(auto& f) { f.int16(70); }

void scale(auto& f) { f.int16(70), f.text(300), f.real(140), f.real(141), f.bit(290); }

// Before version 2018, the linetype is stored as its index in the table.
void linetypeOfLine(DwgReader&), linetypeOfLine(DwgWriter&);

void multilineStyle(auto& f) {
  constexpr int byLayer = 256;
  f.text(2), f.text(3), f.int16(70), f.color(62), f.real(51), f.real(52);
  for (int lines = f.byte(71); f.more(lines);) f.real(49), f.color(62, byLayer), linetypeOfLine(f);
}

void sun(auto& f) {
  f.int32(90), f.bit(290), f.color(63), f.real(40), f.bit(291), f.int32(91), f.int32(92), f.bit(292), f.int32(70);
  f.int16(71), f.byte(280);
}

void plotSettings(auto& f) {
  f.subclass("AcDbPlotSettings"), f.text(1), f.text(2), f.int16(70);
  for (int margin = 40; margin < 44; ++margin) f.real(margin);
  f.real(44), f.real(45), f.text(4), f.real(46), f.real(47), f.int16(72), f.int16(73), f.int16(74);
  f.real(48), f.real(49), f.real(140), f.real(141);
  if (f.since(OdDb::k2004))
    f.nameOfRecord(6);
  else
    f.text(6);
  f.real(142), f.real(143), f.text(7), f.int16(75), f.real(147), f.real(148), f.real(149);
  if (f.since(OdDb::k2004)) f.int16(76), f.int16(77), f.int16(78, 300);
  if (f.since(OdDb::k2007)) f.softPointer(333);
}

// Only needed when writing.
inline void viewportsOfLayout(DwgReader&) {}
void viewportsOfLayout(DwgWriter&);

void layout(auto& f) {
  plotSettings(f);
  f.subclass("AcDbLayout"), f.text(1), f.int16(71), f.int16(70), f.point(12), f.point2d(10), f.point2d(11);
  f.point(13), f.point(16), f.point(17), f.real(146), f.int16(76), f.point(14), f.point(15);
  f.softPointer(330), f.softPointer(331), f.hardPointer(346), f.hardPointer(345);
  if (f.since(OdDb::k2004)) viewportsOfLayout(f);
}

void crossing(auto& f) {
  for (int objects = f.countOf(332); f.more(objects);) f.hardPointer(332, kWithNull);
  f.int32(74), f.int32(92);
  for (int outer = f.countOf(302); f.more(outer);) f.text(302);
}

// Returns whether another point follows: the base of a tangent or perpendicular.
bool followedPoint(auto& f) {
  enum { kNowhere = 0, kCrossing = 6, kApparentCrossing = 11 };
  f.part(1), f.text(1);
  const int snap = f.byte(72);
  for (int objects = f.countOf(331); f.more(objects);) f.softPointer(331, kWithNull);
  if (snap != kNowhere) {
    f.int32(73), f.int32(91);
    for (int outer = f.countOf(301); f.more(outer);) f.text(301);
  }
  f.real(40), f.point(10);
  if (snap == kCrossing || snap == kApparentCrossing) crossing(f);
  return f.bit(75);
}

void dimensionAssociation(auto& f) {
  const int points = f.int32(90);
  f.bit(70), f.byte(71), f.softPointer(330);
  for (int point : {1, 2, 4, 8, 16, 32}) {
    if (points & point && followedPoint(f)) followedPoint(f);
  }
}

void colorOfBook(auto& f) { f.newColor(62); }  // colour from a colour book; entities refer to it

// The clip boundary of a block reference.
void spatialFilter(auto& f) {
  f.subclass("AcDbFilter"), f.subclass("AcDbSpatialFilter");
  for (int corners = f.shortCount(70); f.more(corners);) f.point2d(10);
  f.point(210), f.point(11), f.int16(71);
  if (f.int16(72)) f.real(40);
  if (f.int16(73)) f.real(41);
  constexpr int numbersOfMatrix = 12;
  for (int i = 0; i < 2 * numbersOfMatrix; ++i) f.real(40);
}

void materialColor(auto& f, int kind, int factor, int value) {
  constexpr int isOwn = 1;
  constexpr OdCmEntityColor black(0, 0, 0);
  const int kindOfColor = f.byte(kind);
  f.real(factor, 1);
  if (kindOfColor == isOwn) f.int32(value, int(black.color()));
}

struct MaterialMap {
  int blend, projection, tiling, transform, matrix, source, file;
};
enum MapSource { kFromScene, kFromFile, kComputed };
int sourceOfMap(DwgReader&, int group), sourceOfMap(DwgWriter&, int group);

void materialMap(auto& f, const MaterialMap& groups) {
  f.real(groups.blend, 1), f.byte(groups.projection, 1), f.byte(groups.tiling, 1), f.byte(groups.transform, 1);
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column) f.real(groups.matrix, row == column);
  if (sourceOfMap(f, groups.source) == kFromFile) f.text(groups.file);
}

void material(auto& f) {
  f.text(1), f.text(2);
  materialColor(f, 70, 40, 90), materialColor(f, 71, 41, 91), materialMap(f, {42, 73, 74, 75, 43, 72, 3});
  materialColor(f, 76, 45, 92), materialMap(f, {46, 78, 79, 170, 47, 77, 4}), f.real(44, 0.5);
  materialMap(f, {48, 172, 173, 174, 49, 171, 6});
  f.real(140, 1), materialMap(f, {141, 176, 177, 178, 142, 175, 7});
  materialMap(f, {143, 270, 271, 272, 144, 179, 8});
  f.real(145, 1), materialMap(f, {146, 274, 275, 276, 147, 273, 9});
  if (!f.since(OdDb::k2007)) return;
  f.real(148), f.real(149), f.unlessZero(), f.real(468), f.unlessZero();
  f.int32(93), f.int32(94, 63), f.int32(282), f.unlessZero();
}

void sectionLooks(auto& f) {
  f.constant(2, "SectionGeometrySettings"), f.int32(90), f.int32(91), f.int32(92), f.color(63), f.text(8), f.text(6);
  f.real(40), f.text(1), f.int32(370), f.int16(70), f.int16(71), f.int16(72), f.text(2);
  f.real(41), f.real(42), f.real(43), f.constant(3, "SectionGeometrySettingsEnd");
}

void sectionSettings(auto& f) {
  f.int32(90);
  for (int types = f.count(91); f.more(types);) {
    f.constant(1, "SectionTypeSettings"), f.int32(90), f.int32(91);
    for (int sources = f.count(92); f.more(sources);) f.hardPointer(330, kWithNull);
    f.softPointer(331, kWithNull), f.text(1);
    for (int looks = f.count(93); f.more(looks);) sectionLooks(f);
    f.constant(3, "SectionTypeSettingsEnd");
  }
}

// Geographic location. Returns the layout version of the data; the oldest one belongs to version 2007.
int geodataLayout(DwgReader&), geodataLayout(DwgWriter&);
void north(DwgReader&), north(DwgWriter&);

void oldPlaceOnEarth(auto& f) {
  f.point(11), f.int32(91), f.point(10), f.point(), f.point(210), north(f), f.real(0, 1), f.real(0, 1), f.real(0, 1);
  f.longText(301), f.text(302), f.real(40, 1), f.text(), f.text();
}

void placeOnEarth(auto& f) {
  f.point(10), f.point(11), f.real(40, 1), f.int32(91), f.real(41, 1), f.int32(92), f.point(210), f.point2d(12);
  f.int32(95, 1), f.real(141, 1), f.bit(294), f.real(142), f.real(143), f.longText(301), f.text(302);
}

void geodata(auto& f) {
  const int layout = geodataLayout(f);
  f.softPointer(330), f.int16(70);
  if (layout == 1)
    oldPlaceOnEarth(f);
  else
    placeOnEarth(f);
  f.text(305), f.text(306), f.text(307);
  for (int points = f.count(93); f.more(points);) f.point2d(13), f.point2d(14);
  for (int faces = f.count(96); f.more(faces);) f.int32(97), f.int32(98), f.int32(99);
}

void oldVisualStyle(auto& f) {
  f.int32(71), f.int32(72), f.int32(73), f.real(40), f.real(41), f.color(63), f.int32(90);
  f.int32(74), f.int32(91), f.color(64), f.color(65), f.int32(75), f.real(42), f.int32(92), f.color(66), f.real(43);
  f.int16(76), f.int16(77), f.int32(78), f.color(67), f.int16(79), f.byte(170), f.int16(171), f.bit(290);
  f.int16(174), f.int16(175, 1), f.int32(93), f.int32(44), f.int32(173);
  if (f.since(OdDb::k2007)) f.real(45);
  f.bit(291);
}

// Since version 2010, each property is followed by a flag that states whether it is set.
void newVisualStyle(auto& f) {
  const auto isSet = [&] { f.int16(176, 1); };
  const auto whole = [&](int usual = 0) { f.int32(90, usual), isSet(); };
  const auto real = [&](double usual = 0) { f.real(40, usual), isSet(); };
  const auto color = [&](int usual = 7) { f.color(62, usual), isSet(); };
  const auto bit = [&] { f.bit(290), isSet(); };
  const bool since2013 = f.since(OdDb::k2013);
  f.int16(177), f.bit(291), f.constant(70, since2013 ? 58 : 28);
  whole(), whole(), whole(), whole(), real(), real(), color();                             // faces
  whole(), whole(), color(), color(), whole(), whole(), real(), whole(), color(), real();  // edges
  whole(), whole(), whole(), color(), whole(), whole(), whole(), bit(), whole(), real(), whole();
  if (!since2013) return;
  for (int i = 0; i < 9; ++i) bit();
  whole(50), real(), real(1), whole(), color(18), whole(50), whole(3), color(5), bit(), whole(50), whole(50), whole(50);
  bit(), whole(50), color(256), real(1), whole(2), f.text(1), isSet(), bit(), real(1), real(1);
}

void visualStyle(auto& f) {
  f.text(2), f.int32(70);
  if (f.since(OdDb::k2010))
    newVisualStyle(f);
  else
    oldVisualStyle(f);
}

void sectionManager(auto& f) {
  f.bit(70);
  for (int sections = f.shortCount(90); f.more(sections);) f.softPointer(330, kWithNull);
}

void multileaderStyle(auto& f) {
  if (f.since(OdDb::k2010)) f.int16(179, 2);
  f.int16(170), f.int16(171), f.int16(172), f.int32(90), f.real(40), f.real(41), f.int16(173), f.colorValue(91);
  f.hardPointer(340), f.int32(92), f.bit(290), f.real(42), f.bit(291), f.real(43), f.text(3);
  f.hardPointer(341), f.real(44), f.text(300);
  f.hardPointer(342), f.int16(174), f.int16(178), f.int16(175), f.int16(176), f.colorValue(93), f.real(45);
  f.bit(292), f.bit(297), f.real(46);
  f.hardPointer(343), f.colorValue(94), f.real(47, 1), f.real(49, 1), f.real(140, 1), f.bit(293), f.real(141);
  f.bit(294), f.int16(177), f.real(142, 1), f.bit(296), f.bit(295), f.real(143);
  if (f.since(OdDb::k2010)) f.int16(271), f.int16(273, 9), f.int16(272, 9);
  if (f.since(OdDb::k2013)) f.bit(298);
}

}
