// Texts, dimensions, leaders and tolerances in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

// ---- Texts ----

// Since version 2000, texts omit default values. A bit for each value states whether it is omitted.
enum UsualInText {
  kNoHeight = 1,
  kNoSecondPoint = 2,  // (0,0)
  kNotSlanted = 4,
  kNotTurned = 8,
  kNotStretched = 16,
  kNotMirrored = 32,
  kAtLeft = 64,
  kOnBaseline = 128
};
int usualInText(DwgReader&, int verticalGroup), usualInText(DwgWriter&, int verticalGroup);
void placesOfText(DwgReader&, int usual), placesOfText(DwgWriter&, int usual);

// Values that texts and attributes share. In DXF, the vertical alignment of attributes belongs to the next subclass.
void textLine(auto& f, int verticalGroup) {
  f.subclass("AcDbText");
  const int usual = usualInText(f, verticalGroup);
  const auto real = [&](int group, double value = 0) {
    if (f.since(OdDb::k2000))
      f.plainReal(group, value);
    else
      f.real(group, value);
  };
  placesOfText(f, usual), f.direction(210), f.thickness(39);
  if (!(usual & kNotSlanted)) real(51);
  if (!(usual & kNotTurned)) real(50);
  real(40);
  if (!(usual & kNotStretched)) real(41, 1);
  f.text(1), f.hardPointer(7);
  if (!(usual & kNotMirrored)) f.int16(71);
  if (!(usual & kAtLeft)) f.int16(72);
  if (!(usual & kOnBaseline)) f.later([&] { f.int16(verticalGroup); });
}

void text(auto& f) { textLine(f, 73); }

void background(auto& f) {
  const int filled = f.since(OdDb::k2018) ? 0x11 : 1;  // texts with a frame have the same values
  if (f.int32(90) & filled) f.real(45, 1.5), f.color(63, 256), f.int32(441);
}

void paragraph(auto& f) {
  f.point(10), f.point(210), f.point(11), f.real(41);
  if (f.since(OdDb::k2007)) f.real(46);
  f.real(40), f.int16(71, 1), f.int16(72, 1), f.real(43), f.real(42), f.longText(1), f.hardPointer(7);
  if (f.since(OdDb::k2000)) f.int16(73, 1), f.real(44, 1), f.bit();
  if (f.since(OdDb::k2004)) background(f);
}

// `kind`: type of the columns of a multiline text: none, static or dynamic.
void columns(auto& f, int kind) {
  if (!kind) return;
  constexpr int dynamic = 2, most = 1000;
  int heights = std::min(f.int32(72), most);
  f.real(44), f.real(45);
  const bool isAutomatic = f.bit(73);
  f.bit(74);
  if (kind != dynamic || isAutomatic) return;
  while (f.more(heights)) f.real(46);
}

// Annotative texts store the columns in their scale representations instead.
bool hasColumns(DwgReader&), hasColumns(DwgWriter&);
void placeOfColumns(DwgReader&), placeOfColumns(DwgWriter&);

void columnsOfParagraph(auto& f) {
  if (!hasColumns(f)) return;
  f.int16(0, 4), f.bit(0, true), f.hardPointer();
  placeOfColumns(f), columns(f, f.int16(71));
}

void multilineText(auto& f) {
  paragraph(f);
  if (f.since(OdDb::k2018)) columnsOfParagraph(f);
}

// Since version 2018, multiline attributes contain an embedded multiline text.
void linesOfAttribute(DwgReader&), linesOfAttribute(DwgWriter&);

void attributeOf(auto& f, std::string_view subclass) {
  textLine(f, 74), f.subclass(subclass), f.held();
  if (f.since(OdDb::k2010)) {
    f.byte(280);
  } else {
    f.constant(280, 0);
  }
  if (f.since(OdDb::k2018)) linesOfAttribute(f);
  f.text(2), f.int16(73), f.byte(70);
  if (f.since(OdDb::k2007)) f.bit(280);
}

void attribute(auto& f) { attributeOf(f, "AcDbAttribute"); }

void attributeDefinition(auto& f) {
  attributeOf(f, "AcDbAttributeDefinition");
  if (f.since(OdDb::k2010)) f.byte(onlyInDwg);
  f.text(3);
}

// Numbers that are stored as texts.
inline void numberInText(DwgReader& f, int group, double = 0) { f.text(group); }
void numberInText(DwgWriter&, int group, double usual = 0);
inline void nameOfStyle(DwgReader& f) { f.text(7); }
void nameOfStyle(DwgWriter&);

void textOnArc(auto& f) {
  numberInText(f, 42, 1), numberInText(f, 41, 1), numberInText(f, 43), nameOfStyle(f), f.text(2), f.text(3), f.text(1);
  for (int group : {44, 45, 46}) numberInText(f, group);
  f.point(10), f.real(40), f.real(50), f.real(51), f.point(210), f.int32(90);
  for (int group : {77, 78, 79, 74, 75, 76, 72, 70, 280, 73, 71}) f.int16(group);
  f.hardPointer(330);
}

void remoteText(auto& f) {
  f.point(10), f.point(210), f.real(50), f.real(40, 1), f.int16(70), f.text(1), f.hardPointer(7);
}

void tolerance(auto& f) {
  if (!f.since(OdDb::k2000)) f.int16(), f.real(), f.real();
  f.point(10), f.point(11), f.point(210), f.text(1), f.hardPointer(3);
}

// ---- Dimensions ----

void placeOfText(DwgReader&), placeOfText(DwgWriter&);

enum DimensionKind { kRotated, kAligned, kAngular, kDiametric, kRadial, kAngularByPoints, kOrdinate };  // as in DXF
void kindOfDimension(DwgReader&, DimensionKind kind), kindOfDimension(DwgWriter&, DimensionKind);

void dimension(auto& f, DimensionKind kind) {
  f.subclass("AcDbDimension");
  if (f.since(OdDb::k2010)) f.byte(280);
  f.point(210), placeOfText(f), kindOfDimension(f, kind), f.text(1), f.real(53), f.real(51);
  for (double scaleOrRotation : {1, 1, 1, 0}) f.real(onlyInDwg, scaleOrRotation);  // of the dimension's block
  if (f.since(OdDb::k2000)) f.int16(71), f.int16(72, 1), f.real(41, 1), f.real(42);
  if (f.since(OdDb::k2007)) f.bit(73), f.bit(74), f.bit(75);
  f.point2d(12), f.hardPointer(3), f.hardPointer(2);
}

void alignedDimension(auto& f) {
  dimension(f, kAligned);
  f.later([&] { f.point(13), f.point(14); });
  f.point(10), f.subclass("AcDbAlignedDimension"), f.held(), f.real(52);
}

void rotatedDimension(auto& f) {
  dimension(f, kRotated);
  f.later([&] { f.point(13), f.point(14); });
  f.point(10), f.subclass("AcDbAlignedDimension"), f.held(), f.real(52), f.real(50);
  f.subclass("AcDbRotatedDimension");
}

void angularDimension(auto& f) {
  dimension(f, kAngular);
  f.later([&] { f.point2d(16), f.point(13), f.point(14), f.point(15); });
  f.point(10), f.subclass("AcDb2LineAngularDimension");
}

void angularDimensionByPoints(auto& f) {
  dimension(f, kAngularByPoints), f.point(10), f.subclass("AcDb3PointAngularDimension");
  f.point(13), f.point(14), f.point(15);
}

void radialDimension(auto& f) {
  dimension(f, kRadial), f.point(10), f.subclass("AcDbRadialDimension"), f.point(15), f.real(40);
}

void joggedDimension(auto& f) {
  dimension(f, kRadial), f.point(10), f.subclass("AcDbRadialDimensionLarge");
  f.point(15), f.real(40), f.point(13), f.point(14);
}

void diametricDimension(auto& f) {
  dimension(f, kDiametric);
  f.later([&] { f.point(15); });
  f.point(10), f.subclass("AcDbDiametricDimension"), f.held(), f.real(40);
}

void arcDimension(auto& f) {
  dimension(f, kAngularByPoints), f.point(10), f.subclass("AcDbArcDimension");
  f.point(13), f.point(14), f.point(15), f.bit(70), f.real(40), f.real(41), f.bit(71), f.point(16), f.point(17);
}

void axisOfOrdinate(DwgReader&), axisOfOrdinate(DwgWriter&);

void ordinateDimension(auto& f) {
  dimension(f, kOrdinate), f.point(10);
  f.later([&] { f.point(13), f.point(14); });
  axisOfOrdinate(f), f.subclass("AcDbOrdinateDimension");
}

// ---- Leaders ----

inline void firstPointAgain(DwgReader& f) { f.point(); }
void firstPointAgain(DwgWriter&);

void leader(auto& f) {
  const bool isOld = !f.since(OdDb::k2000);
  f.bit(onlyInDwg), f.int16(73, 3), f.int16(72);
  for (int points = f.countOf(10, 76); f.more(points);) f.point(10);
  firstPointAgain(f), f.point(210), f.point(211), f.point(212), f.point(213);
  if (isOld) f.real(onlyInDwg);
  if (!f.since(OdDb::k2010)) f.real(40), f.real(41);
  f.bit(74), f.bit(71), f.int16(onlyInDwg);
  if (isOld) f.real(onlyInDwg), f.bit(onlyInDwg), f.bit(onlyInDwg), f.int16(onlyInDwg), f.int16(77);
  f.bit(onlyInDwg), f.bit(onlyInDwg), f.hardPointer(340), f.hardPointer(3);
}

// ---- Multileaders ----

// The type of a multileader's lines (straight or spline), for DXF files that store it only once for all lines.
inline int kindOfLines(DwgReader&) { return 0; }
int kindOfLines(DwgWriter&);

void lineOfMultileader(auto& f, int kind) {
  for (int points = f.countOf(10); f.more(points);) f.point(10);
  for (int segments = f.countOf(90); f.more(segments);) {
    f.int32(90);
    for (int gaps = f.int32(0, 1); f.more(gaps);) f.point(11), f.point(12);
  }
  f.int32(91);
  if (!f.since(OdDb::k2010)) return;
  constexpr int byBlock = int(0xC1000000), weightByBlock = -2;
  f.int16(170, kind), f.colorValue(92, byBlock), f.hardPointer(340, kWithNull), f.int32(171, weightByBlock), f.real(40);
  f.hardPointer(341, kWithNull), f.int32(93);
}

void linesOfMultileader(auto& f, int kind) {
  const bool hasEnd = f.bit(290), hasDirection = f.bit(291);
  if (hasEnd) f.point(10);
  if (hasDirection) f.point(11);
  for (int gaps = f.countOf(13); f.more(gaps);) f.point(12), f.point(13);
  f.int32(90), f.real(40);
  for (int lines = f.countOf(304); f.more(lines);) f.enclosed(304, "LEADER_LINE{", [&] { lineOfMultileader(f, kind); });
  if (f.since(OdDb::k2010)) f.int16(271);
}

void textOfMultileader(auto& f) {
  f.text(304), f.point(11), f.hardPointer(340), f.point(12), f.point(13), f.real(42), f.real(43), f.real(44);
  f.real(45, 1), f.int16(170, 1), f.colorValue(90), f.int16(171), f.int16(172), f.colorValue(91), f.real(141);
  f.int32(92), f.bit(291), f.bit(292), f.int16(173), f.bit(293), f.real(142), f.real(143), f.bit(294);
  for (int columns = f.countOf(144); f.more(columns);) f.real(144);
  f.bit(295), f.bit();
}

void blockOfMultileader(auto& f) {
  f.softPointer(341), f.point(14), f.point(15), f.point(16), f.real(46), f.colorValue(93);
  for (int matrix = 0; matrix < 16; ++matrix) f.real(47);
}

// In DXF, the leaders follow the other values.
void contentsOfMultileader(auto& f, int kind) {
  f.later([&] {
    for (int leaders = f.countOf(302); f.more(leaders);)
      f.enclosed(302, "LEADER{", [&] { linesOfMultileader(f, kind); });
  });
  f.real(40, 1), f.point(10), f.real(41), f.real(140), f.real(145);
  for (int group = 174; group < 178; ++group) f.int16(group);
  if (f.bit(290)) {
    textOfMultileader(f);
  } else if (f.bit(296)) {
    blockOfMultileader(f);
  }
  f.point(110), f.point(111), f.point(112), f.bit(297), f.held();
  if (f.since(OdDb::k2010)) f.int16(273, 9), f.int16(272, 9);
}

void multileader(auto& f) {
  if (f.since(OdDb::k2010)) f.int16(270, 2);
  const int kind = kindOfLines(f);
  f.enclosed(300, "CONTEXT_DATA{", [&] { contentsOfMultileader(f, kind); });
  f.hardPointer(340), f.int32(90), f.int16(170), f.colorValue(91), f.hardPointer(341), f.int32(171), f.bit(290);
  f.bit(291), f.real(41), f.hardPointer(342), f.real(42), f.int16(172);
  f.hardPointer(343), f.int16(173), f.int16(95), f.int16(174), f.int16(175), f.colorValue(92), f.bit(292);
  f.hardPointer(344), f.colorValue(93), f.point(10), f.real(43), f.int16(176), f.bit(293);
  if (!f.since(OdDb::k2010))  // arrowheads that differ between the lines
    for (int arrows = f.countOf(345); f.more(arrows);) f.bit(94), f.hardPointer(345, kWithNull);
  for (int labels = f.countOf(330); f.more(labels);)
    f.softPointer(330, kWithNull), f.text(302), f.int16(177), f.real(44);
  f.bit(294), f.int16(178), f.int16(179), f.real(45, 1);
  if (f.since(OdDb::k2010)) f.int16(271), f.int16(273, 9), f.int16(272, 9);
  if (f.since(OdDb::k2013)) f.bit(295);
}

}
