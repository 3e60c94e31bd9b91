// Records of tables in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_entities.h"

namespace dwg {

void symbolTable(DwgReader&), symbolTable(DwgWriter&);

// In DXF, some of these values belong to the BLOCK entity.
struct BlockHead {
  // Also true for overlaid blocks.
  bool isExternal = false;
  // Numbers of references to read after the head. They stay 0 in versions that don't store them:
  // entities before 2004, references before 2000.
  int entities = 0, references = 0;
};
// Reads up to the second text of the block. The caller has to go on from there and use both
// counts.
BlockHead blockHead(DwgReader&);
void blockRecord(DwgReader&), blockRecord(DwgWriter&);

// Frozen, off, locked and so on, colour, lineweight and plot style.
void layerState(DwgReader&), layerState(DwgWriter&);

void layer(auto& f) {
  f.name(2), layerState(f);
  // References are found by their order alone, so 347 must stay before 6, and 348 after it.
  if (f.since(OdDb::k2007)) f.hardPointer(347);
  f.hardPointer(6);
  if (f.since(OdDb::k2013)) f.hardPointer(348);
}

void textStyle(auto& f) {
  constexpr int hasShapes = 1, isVertical = 4;
  // Both flags go to group 70: a vertical style with shapes has 1 + 4 = 5.
  f.name(2), f.flag(70, hasShapes), f.flag(70, isVertical);
  f.real(40), f.real(41, 1), f.real(50), f.byte(71), f.real(42), f.text(3), f.text(4);
}

void dashes(DwgReader&), dashes(DwgWriter&);
// The 'A' is a default for writing; the reader ignores it. dashes() has to come last, as it reads
// its count right after group 72.
void linetype(auto& f) { f.name(2), f.text(3), f.real(40), f.byte(72, 'A'), dashes(f); }

void viewMode(auto& f) {
  enum { kPerspective = 1, kFront = 2, kBack = 4, kFrontNotAtEye = 16 };
  // The last flag is stored inverted: if all four bits are 0, group 71 gets 16.
  f.flag(71, kPerspective), f.flag(71, kFront), f.flag(71, kBack), f.flag(71, kFrontNotAtEye, true);
  if (f.since(OdDb::k2000)) f.byte(281);
  if (f.since(OdDb::k2007)) lightOfView(f);
}

void view(auto& f) {
  constexpr int isInPaperSpace = 1;
  const bool since2007 = f.since(OdDb::k2007);
  f.name(2), f.real(40), f.real(41), f.point2d(10), f.point(12), f.point(11);
  f.real(50), f.real(42), f.real(43), f.real(44), viewMode(f), f.flag(70, isInPaperSpace);
  // Before 2000 there is no such bit, and the && keeps it from being read. The result is needed
  // twice: for the values here and for the pointers below.
  const bool hasSystem = f.since(OdDb::k2000) && f.bit(72);
  if (hasSystem) systemOfView(f);
  if (since2007) f.bit(73), f.softPointer(332), f.hardPointer(348), f.hardOwner(361);
  // These pointers come after those of 2007, although the values of the coordinate system were
  // stored before. Joining the two conditions would change the order.
  if (hasSystem) f.hardPointer(346), f.hardPointer(345);
  if (since2007) f.softPointer(334);
}

void coordinateSystem(auto& f) {
  f.name(2), f.point(10), f.point(11), f.point(12);
  if (!f.since(OdDb::k2000)) return;
  f.real(146), f.int16(79), f.hardPointer(), f.hardPointer();
  // The count is 16 bits and adds no group when reading. Each origin is a pair of a number and a
  // point, and more() also stops at damaged data.
  for (int origins = f.shortCountOf(13); f.more(origins);) f.int16(71), f.point(13);
}

// DXF stores the ratio of width to height instead.
void widthOfView(DwgReader&, double height), widthOfView(DwgWriter&, double height);

void modelView(auto& f) {
  constexpr int followsSystem = 8;
  // The height is an argument, so it is read before widthOfView() reads the width, as the stream
  // needs it.
  f.name(2), widthOfView(f, f.real(40)), f.point2d(12), f.point(17), f.point(16);
  // The flag for 8 is stored apart from the other flags of group 71, which viewMode() handles.
  f.real(51), f.real(42), f.real(43), f.real(44), viewMode(f), f.point2d(10), f.point2d(11), f.flag(71, followsSystem);
  f.int16(72), f.bit(73), f.twoBits(74, 3), f.bit(76), f.point2d(15), f.bit(75), f.bit(77), f.int16(78), f.real(50);
  f.point2d(13), f.point2d(14);
  // Unlike in view(), the coordinate system has no condition except the version.
  if (f.since(OdDb::k2000)) f.bit(), f.bit(65), systemOfView(f);
  if (f.since(OdDb::k2007)) f.int16(60), f.int16(61, 5), f.softPointer(332), f.hardPointer(348), f.hardOwner(361);
  // The reverse of the order in view(), where 346 comes first.
  if (f.since(OdDb::k2000)) f.hardPointer(345), f.hardPointer(346);
}

// unlessZero() has to follow directly, since it removes the last group: 71 is left out if it is 0.
void application(auto& f) { f.name(2), f.byte(71), f.unlessZero(); }

// The last pointer has no group in DXF but is still part of the record.
void viewportRecord(auto& f) { f.name(2), f.bit(290), f.softPointer(338), f.hardPointer(); }

// The groups are in the order of the stream, not by number: 77 comes after 286, for instance.
// Moving one or changing its type shifts everything that follows.
void oldDimensionStyle(auto& f) {
  for (int group : {71, 72, 73, 74, 75, 76, 170, 172, 173, 174, 175}) f.bit(group);
  f.byte(171), f.byte(78), f.bit(281), f.bit(282), f.byte(283), f.byte(280), f.byte(287), f.bit(288);
  for (int group : {284, 285, 286, 77}) f.byte(group);
  for (int group : {270, 275, 271, 272, 273, 274}) f.int16(group);
  f.real(40, 1);
  for (int group = 41; group <= 48; ++group) f.real(group);
  for (int group = 140; group <= 147; ++group) f.real(group);
  for (int group = 3; group <= 7; ++group) f.text(group);
  for (int group = 176; group <= 178; ++group) f.color(group);
}

// Stores many of the same groups as the older form, but in another order and partly with other
// types: 77 and 78 are 16-bit numbers here and bytes there. So the two can't share their loops.
void newDimensionStyle(auto& f) {
  const bool since2007 = f.since(OdDb::k2007), since2010 = f.since(OdDb::k2010);
  f.text(3), f.text(4), f.real(40, 1);
  for (int group = 41; group <= 48; ++group) f.real(group);
  if (since2007) f.real(49, 1), f.real(50), f.int16(69), f.constant(70, 0), f.color(70);
  for (int group = 71; group <= 76; ++group) f.bit(group);
  for (int group = 77; group <= 79; ++group) f.int16(group);
  if (since2007) f.int16(90);
  for (int group = 140; group <= 148; ++group) f.real(group);
  f.bit(170), f.int16(171);
  for (int group = 172; group <= 175; ++group) f.bit(group);
  for (int group = 176; group <= 178; ++group) f.dimensionColor(group);
  f.int16(179);
  for (int group = 271; group <= 280; ++group) f.int16(group);
  f.bit(281), f.bit(282);
  for (int group = 283; group <= 286; ++group) f.int16(group);
  f.bit(288), f.int16(289);
  if (since2007) f.bit(290);
  if (since2010) f.bit(294), f.real(295, 100), f.text(296), f.real(297, 100), f.text(298);
  f.int16(371), f.int16(372);
}

void dimensionStyle(auto& f) {
  f.name(2);
  if (f.since(OdDb::k2000))
    newDimensionStyle(f);
  else
    oldDimensionStyle(f);
  // This bit has no group, but it lies between the values of both forms and the pointers.
  f.bit();
  // Depending on the version, there are eight pointers (340 to 347), five (340 to 344) or just
  // 340.
  const int last = f.since(OdDb::k2007) ? 347 : f.since(OdDb::k2000) ? 344 : 340;
  for (int group = 340; group <= last; ++group) f.hardPointer(group);
}

}
