// Lines, curves, blocks, viewports and pictures in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

// Since version 2000 the second end of a line, and each further corner of a face, is stored relative to the previous
// point.
void ends(DwgReader&), ends(DwgWriter&);
// Overload pairs like this cover the places where reading and writing differ. The templates below
// pick one by the type of f.
void corners(DwgReader&), corners(DwgWriter&);

// Like the other templates here, this one serves the reader and the writer alike, so the order of
// the calls is the order of the values in the file. Swapping two calls shifts what follows them in
// both directions. Before 2000 both ends are stored in full.
void line(auto& f) {
  if (f.since(OdDb::k2000)) {
    ends(f);
  } else {
    f.point(10), f.point(11);
  }
  f.thickness(39), f.direction(210);
}

void face(auto& f) { corners(f); }

void point(auto& f) { f.point(10), f.thickness(39), f.direction(210), f.real(50); }
void circle(auto& f) { f.point(10), f.real(40), f.thickness(39), f.direction(210); }

// The fields of the circle come first and the two angles last, so circle() can be reused as it is.
void arc(auto& f) {
  f.subclass("AcDbCircle"), circle(f);
  f.subclass("AcDbArc"), f.real(50), f.real(51);
}

void ellipse(auto& f) { f.point(10), f.point(11), f.point(210), f.real(40), f.real(41), f.real(42, Oda2PI); }
void ray(auto& f) { f.point(10), f.point(11); }

void solid(auto& f) {
  f.subclass("AcDbTrace"), f.thickness(39);
  // The height is stored once, ahead of the corners, which have two coordinates each. It is kept
  // here to supply the third coordinate for groups 10 to 13.
  const double height = f.height(10);
  for (int corner = 10; corner < 14; ++corner) f.point2d(corner, height);
  f.direction(210);
}

void shape(auto& f) {
  f.point(10), f.real(40, 1), f.real(50), f.real(41, 1), f.real(51), f.real(39), f.int16(75), f.point(210);
  f.hardPointer(340);
}

void light(auto& f) {
  f.int32(90), f.text(1), f.int32(70), f.bit(290), f.color(63), f.bit(291), f.real(40), f.point(10), f.point(11);
  f.int32(72), f.bit(292), f.real(41), f.real(42), f.real(50), f.real(51), f.bit(293), f.int32(73), f.int16(91);
  f.byte(280);
}

void mesh(auto& f) {
  f.int16(71), f.bit(72), f.int32(91);
  for (int points = f.count(92); f.more(points);) f.point(10);
  for (int corners = f.count(93); f.more(corners);) f.int32(90);
  // The count is that of edges, not of numbers: 12 edges are followed by 24 values.
  for (int edges = f.count(94); f.more(edges);) f.int32(90), f.int32(90);
  for (int creases = f.count(95); f.more(creases);) f.real(140);
  f.int32(90);
}

void section(auto& f) {
  f.int32(90), f.int32(91), f.text(1), f.point(10), f.real(40), f.real(41), f.int16(70), f.color(63);
  for (int points = f.count(92); f.more(points);) f.point(11);
  for (int points = f.count(93); f.more(points);) f.point(12);
  f.hardOwner(360);
}

void block(auto& f) { f.subclass("AcDbBlockBegin"), f.text(2); }
void endOfBlock(auto& f) { f.subclass("AcDbBlockEnd"); }
void endOfParts(auto&) {}

// References to the attributes of a block or the vertices of a polyline, and to the SEQEND after them. They are skipped
// when reading, since the parts refer to their owner.
inline bool hasParts(DwgReader& f) { return f.bit(); }
// The reader has no use for the count, but must consume it, or the fields behind it would be read
// from the wrong bits.
inline void countOfParts(DwgReader& f) {
  if (f.since(OdDb::k2004)) f.int32();
}
inline void parts(DwgReader&) {}
bool hasParts(DwgWriter&);
void countOfParts(DwgWriter&), parts(DwgWriter&);

// Position, scale factors and rotation of a block reference or table.
void scaleFactors(DwgReader&), scaleFactors(DwgWriter&);
void placement(auto& f) { f.point(10), scaleFactors(f), f.real(50), f.point(210); }

// The fields of the caller lie between the count of attributes and the references, hence the
// callback. The references start with the block, followed by those of parts(). Without attributes,
// both the count and these references are absent.
void insertWith(auto& f, auto ownFields) {
  placement(f);
  const bool hasAttributes = hasParts(f);
  if (hasAttributes) countOfParts(f);
  ownFields();
  f.hardPointer(2);
  if (hasAttributes) parts(f);
}

void insert(auto& f) {
  insertWith(f, [] {});
}

void insertInRows(auto& f) {
  insertWith(f, [&] { f.int16(70, 1), f.int16(71, 1), f.real(44), f.real(45); });
}

void lightPolyline(DwgReader&), lightPolyline(DwgWriter&);

// Unlike insertWith, this has no bit that tells whether there are parts, so the count and the
// references are handled unconditionally.
void polyline(auto& f) {
  f.int16(70), f.int16(75), f.real(40), f.real(41), f.thickness(39), f.elevation(10), f.direction(210);
  countOfParts(f), parts(f);
}

void curveAndFlags(DwgReader&), curveAndFlags(DwgWriter&);
void curvePolyline(auto& f) { curveAndFlags(f), countOfParts(f), parts(f); }

// In DXF, 64 in group 70 marks a polyline as a polyface mesh. It is the same for this whole type,
// so it is given as a constant instead of a field.
void facesPolyline(auto& f) { f.constant(70, 64), f.int16(71), f.int16(72), countOfParts(f), parts(f); }

void meshPolyline(auto& f) {
  f.int16(70), f.int16(75), f.int16(71), f.int16(72), f.int16(73), f.int16(74), countOfParts(f), parts(f);
}

void widths(DwgReader&), widths(DwgWriter&);
// Reading takes the number without a group code, just to get past it, while writing takes it from
// group 91.
inline void vertexId(DwgReader& f) { f.int32(); }
inline void vertexId(DwgWriter& f) { f.int32(91); }

// The number of the vertex, added in 2010, lies between the bulge and the tangent direction, so it
// can't be moved to the end.
void vertex(auto& f) {
  f.subclass("AcDbVertex"), f.subclass("AcDb2dVertex"), f.byte(70), f.point(10), widths(f), f.real(42);
  if (f.since(OdDb::k2010)) vertexId(f);
  f.real(50);
}

void vertexOf(auto& f, std::string_view subclass) {
  f.subclass("AcDbVertex"), f.subclass(subclass), f.byte(70), f.point(10);
}
void curveVertex(auto& f) { vertexOf(f, "AcDb3dPolylineVertex"); }
void meshVertex(auto& f) { vertexOf(f, "AcDbPolygonMeshVertex"); }
void facesVertex(auto& f) { vertexOf(f, "AcDbPolyFaceMeshVertex"); }

// 128 marks the vertex as belonging to a polyface mesh; the four numbers in groups 71 to 74 are
// the corners of one face.
void faceRecord(auto& f) {
  f.constant(70, 128);
  for (int corner = 71; corner < 75; ++corner) f.int16(corner);
}

// A spline is stored either by its control points or by its fit points.
bool hasFitPoints(DwgReader&), hasFitPoints(DwgWriter&);

void spline(auto& f) {
  // The choice made here decides the whole layout: a fitted spline ends after its fit points and
  // has no flags, knots or weights.
  const bool isFitted = hasFitPoints(f);
  f.int32(71, 3);
  if (isFitted) {
    f.real(44), f.point(12), f.point(13);
    for (int points = f.countOf(11); f.more(points);) f.point(11);
    return;
  }
  // Three separate values share group 70: the bits 4 (rational), 1 (closed) and 2 (periodic), in
  // this order.
  f.flag(70, 4), f.flag(70, 1), f.flag(70, 2), f.real(42), f.real(43);
  // Both counts and the mark for weights precede both lists, so they must be fetched before the
  // first loop. With weights, the list alternates between points and weights: 10, 41, 10, 41.
  int knots = f.countOf(40), points = f.countOf(10);
  const bool hasWeights = f.has(41);
  while (f.more(knots)) f.real(40);
  while (f.more(points)) {
    f.point(10);
    if (hasWeights) f.real(41);
  }
}

// A whole spline comes first. Its early return for fit points leaves spline() alone, so the fields
// of the helix follow in either case.
void helix(auto& f) {
  f.subclass("AcDbSpline"), spline(f);
  f.subclass("AcDbHelix"), f.int32(90), f.int32(91), f.point(10), f.point(11), f.point(12), f.real(40), f.real(41);
  f.real(42), f.bit(290), f.byte(280);
}

void multiline(auto& f) {
  f.real(40), f.byte(70), f.point(10), f.point(210), f.int16(71);
  const int lines = f.byte(73);
  for (int vertices = f.shortCount(72); f.more(vertices);) {
    f.point(11), f.point(12), f.point(13);
    // The number of lines is given once but applies to each vertex, so more() counts down a copy.
    // With 3 vertices and 2 lines, the two inner lists occur 6 times.
    for (int left = lines; f.more(left);) {
      for (int ends = f.shortCount(74); f.more(ends);) f.real(41);
      for (int ends = f.shortCount(75); f.more(ends);) f.real(42);  // parameters of the fill
    }
  }
  f.hardPointer(340);
}

// Up to version 2000, viewports also have records in a table.
inline void recordOfViewport(DwgReader& f) { f.hardPointer(); }
void recordOfViewport(DwgWriter&);

// Values that viewports and saved views share.
void systemOfView(auto& f) { f.point(110), f.point(111), f.point(112), f.real(146), f.int16(79); }
void lightOfView(auto& f) { f.bit(292, true), f.byte(282, 1), f.real(141), f.real(142), f.color(63, 250); }

void viewport(auto& f) {
  f.point(10), f.real(40), f.real(41);
  if (!f.since(OdDb::k2000)) return recordOfViewport(f);  // the view is in the extended data
  f.point(17), f.point(16), f.real(51), f.real(45), f.real(42), f.real(43), f.real(44), f.real(50);
  f.point2d(12), f.point2d(13), f.point2d(14), f.point2d(15), f.int16(72);
  if (f.since(OdDb::k2007)) f.int16(61, 5);
  // The count lies among the values, far ahead of the references it belongs to, so it is kept
  // until the loop below. Those references are soft since 2004 and hard before.
  int frozenLayers = f.countOf(331);
  f.int32(90), f.text(1), f.byte(281), f.bit(74), f.bit(71);
  systemOfView(f);
  if (f.since(OdDb::k2004)) f.int16(170);
  if (f.since(OdDb::k2007)) lightOfView(f);
  while (f.more(frozenLayers)) f.since(OdDb::k2004) ? f.softPointer(331, kWithNull) : f.hardPointer(331, kWithNull);
  f.hardPointer(340);
  // Older versions have returned above, so this concerns files from 2000 up to, but not including,
  // 2004.
  if (!f.since(OdDb::k2004)) recordOfViewport(f);
  f.hardPointer(345), f.hardPointer(346);
  if (f.since(OdDb::k2007)) f.softPointer(332), f.hardPointer(348), f.softPointer(333), f.hardOwner(361);
}

// DXF repeats the first corner of a clip boundary at its end.
inline int countOfCorners(DwgReader& f) { return f.int32(91); }
int countOfCorners(DwgWriter&);

void image(auto& f) {
  f.int32(90), f.point(10), f.point(11), f.point(12), f.point2d(13), f.int16(70), f.bit(280);
  f.byte(281), f.byte(282), f.byte(283);
  if (f.since(OdDb::k2010)) f.bit(290);
  constexpr int rectangle = 1;
  // A rectangle is given by two opposite corners and has no count of its own; asking for one would
  // consume the first bits of a corner. Other boundaries state their count.
  for (int corners = f.int16(71, rectangle) == rectangle ? 2 : countOfCorners(f); f.more(corners);) f.point2d(14);
  f.hardPointer(340), f.hardOwner(360);
}

void clipOfUnderlay(DwgReader&), clipOfUnderlay(DwgWriter&);

void underlay(auto& f) {
  constexpr int showsOutside = 16;
  f.subclass("AcDbUnderlayReference"), f.point(210), f.point(10), f.real(50), f.real(41, 1), f.real(42, 1);
  f.real(43, 1);
  // The flags are kept because they decide whether a second boundary follows: with 18 (16 + 2) it
  // is there since 2010, with 2 it isn't.
  const int flags = f.byte(280);
  f.byte(281, 100), f.byte(282), clipOfUnderlay(f);
  if (f.since(OdDb::k2010) && flags & showsOutside)
    for (int corners = f.shortCountOf(12, 170); f.more(corners);) f.point2d(12);
  f.hardPointer(340);
}

void document(DwgReader&), document(DwgWriter&);

void embeddedDocument(auto& f) {
  f.subclass("AcDbOle2Frame"), f.int16(71, 2);
  // Since 2000 there is one value before the document and one behind it, so the version is tested
  // twice.
  if (f.since(OdDb::k2000)) f.int16(72);
  document(f);
  if (f.since(OdDb::k2000)) f.byte(73);
}

}
