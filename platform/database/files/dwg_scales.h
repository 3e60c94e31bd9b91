// Scale representations of annotative objects in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_annotations.h"

namespace dwg {

// Fields common to all representations below, which call this first. The comma operator runs the
// calls from left to right, so the order in each list is the order of the fields and mustn't
// change.
void atScale(auto& f) {
  f.subclass("AcDbObjectContextData"), f.int16(70, 4), f.bit(290, true);
  f.subclass("AcDbAnnotScaleObjectContextData"), f.hardPointer(340);
}

void textAtScale(auto& f) { atScale(f), f.int16(70), f.angle(50), f.point2d(10), f.point2d(11); }
void attributeAtScale(auto& f) { textAtScale(f), f.bit(290); }
void blockAtScale(auto& f) { atScale(f), f.angle(50), f.point(10), f.real(41, 1), f.real(42, 1), f.real(43, 1); }
void toleranceAtScale(auto& f) { atScale(f), f.point(10), f.point(11); }

void paragraphAtScale(auto& f) {
  atScale(f), f.int32(70), f.point(10), f.point(11), f.real(40), f.real(41), f.real(42), f.real(43);
  // Field 71 has to be handled before columns, which takes its value as an argument.
  columns(f, f.int32(71));
}

void multileaderAtScale(auto& f) {
  constexpr int straight = 1;
  atScale(f), contentsOfMultileader(f, straight);
}

void leaderAtScale(auto& f) {
  atScale(f);
  // Field 70 holds the number of points. The loop has no step of its own, so its end depends on
  // f.more alone.
  for (int points = f.count(70); f.more(points);) f.point(10);
  f.point(11), f.bit(290), f.point(12), f.point(13);
}

void dimensionAtScale(auto& f) {
  atScale(f), f.subclass("AcDbDimensionObjectContextData"), f.point2d(10), f.bit(294), f.real(140), f.nameOfRecord(2);
  f.bit(293), f.bit(298), f.bit(291), f.bit(70), f.bit(292), f.bit(71), f.byte(280), f.bit(295), f.bit(296), f.bit(297);
}

void alignedAtScale(auto& f) { dimensionAtScale(f), f.subclass("AcDbAlignedDimensionObjectContextData"), f.point(11); }
void angularAtScale(auto& f) { dimensionAtScale(f), f.subclass("AcDbAngularDimensionObjectContextData"), f.point(11); }
void radialAtScale(auto& f) { dimensionAtScale(f), f.subclass("AcDbRadialDimensionObjectContextData"), f.point(11); }
// Builds on the radial form, which builds on the dimension, so the subclass markers run from
// general to special: five in total, two of them from atScale.
void joggedAtScale(auto& f) {
  radialAtScale(f), f.subclass("AcDbRadialDimensionLargeObjectContextData"), f.point(12), f.point(13);
}
void diametricAtScale(auto& f) {
  dimensionAtScale(f), f.subclass("AcDbDiametricDimensionObjectContextData"), f.point(11), f.point(12);
}
void ordinateAtScale(auto& f) {
  dimensionAtScale(f), f.subclass("AcDbOrdinateDimensionObjectContextData"), f.point(11), f.point(12);
}

}
