// Hatches and filled polygons in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

// Also stored for hatches without a gradient.
void gradient(auto& f) {
  f.int32(450), f.int32(451), f.real(460), f.real(461), f.int32(452), f.real(462);
  for (int colors = f.count(453); f.more(colors);) f.real(463), f.color(63);
  f.text(470);
}

void splineEdge(auto& f) {
  f.int32(94);
  const bool isRational = f.bit(73);
  f.bit(74);
  int knots = f.count(95), points = f.count(96);
  while (f.more(knots)) f.real(40);
  while (f.more(points)) {
    f.point2d(10);
    if (isRational) f.real(42, 1);
  }
  if (!f.since(OdDb::k2010)) return f.constant(97, 0);
  int fitPoints = f.count(97);
  if (!fitPoints) return;
  while (f.more(fitPoints)) f.point2d(11);
  f.point2d(12), f.point2d(13);
}

void edge(auto& f) {
  enum { kLine = 1, kArc, kEllipse, kSpline };
  const int kind = f.byte(72);
  if (kind == kSpline) return splineEdge(f);
  if (kind < kLine || kind > kSpline) return;
  f.point2d(10);
  if (kind != kArc) f.point2d(11);
  if (kind != kLine) f.real(40), f.real(50), f.real(51), f.bit(73);
}

void polygon(auto& f) {
  const bool hasBulges = f.bit(72);
  f.bit(73);
  for (int points = f.count(93); f.more(points);) {
    f.point2d(10);
    if (hasBulges) f.real(42);
  }
}

// Returns the type flags of the loop.
int outline(auto& f) {
  constexpr int isPolygon = 2;
  const int kind = f.int32(92);
  if (kind & isPolygon) {
    polygon(f);
  } else {
    for (int edges = f.count(93); f.more(edges);) edge(f);
  }
  return kind;
}

void pattern(auto& f) {
  f.real(52), f.real(41), f.bit(77);
  for (int lines = f.shortCount(78); f.more(lines);) {
    f.real(53), f.real(43), f.real(44), f.real(45), f.real(46);
    for (int dashes = f.shortCount(79); f.more(dashes);) f.real(49);
  }
}

void hatch(auto& f) {
  if (f.since(OdDb::k2004)) gradient(f);
  f.elevation(10), f.point(210), f.text(2);
  const bool isSolid = f.bit(70);
  f.bit(71);
  constexpr int derived = 4;
  bool isDerived = false;
  for (int outlines = f.count(91); f.more(outlines);) {
    isDerived |= (outline(f) & derived) != 0;
    for (int sources = f.count(97); f.more(sources);) f.softPointer(330, kWithNull);
  }
  f.int16(75), f.int16(76);
  if (!isSolid) pattern(f);
  if (isDerived) f.real(47);
  for (int seeds = f.count(98); f.more(seeds);) f.point2d(10);
}

void filledPolygon(auto& f) {
  f.int16();
  if (f.since(OdDb::k2004)) f.drop([&] { gradient(f); });
  f.constant(70, 1), f.elevation(10), f.point(210), f.text(2);
  const bool isSolid = f.bit(71);
  f.bit();
  for (int outlines = f.count(91); f.more(outlines);) {
    outline(f);
    for (int sources = f.count(); f.more(sources);) f.softPointer();
  }
  f.int16(75), f.int16(76);
  if (!isSolid) pattern(f);
  f.color(63), f.point2d(11), f.int32(99);
}

}
