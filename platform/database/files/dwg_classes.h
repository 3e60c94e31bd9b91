// Each class of objects in .dwg files is described by one function, which is used for reading and for writing. It lists
// the values in the order of the file with their DXF group codes. `f` is a DwgReader or a DwgWriter, which have the
// same interface:
//
//   void circle(auto& f) { f.point(10), f.real(40), f.thickness(39), f.direction(210); }
//
// Only these lists use the comma operator. A value that a later version added is preceded by that version:
// if (f.since(OdDb::k2007)) f.real(46);
// A new class needs a function in one of these headers, a row in dwg_class_table.cpp that names it, and an object in
// tools/trouble/sample_drawing.py, which tests/database/dwg_versions.cpp saves and opens in all versions.
//
//   dwg_entities.h      lines, curves, blocks, viewports and pictures
//   dwg_hatches.h       hatches and filled polygons
//   dwg_solids.h        solids, regions and surfaces
//   dwg_annotations.h   texts, dimensions, leaders and tolerances
//   dwg_records.h       records of tables such as layers
//   dwg_definitions.h   other objects: definitions, styles and settings
//   dwg_tables.h        tables, their styles, fields and links to data
//   dwg_scales.h        how annotative objects look at one scale
//
// Values
//   f.real(41, 1)                  written as 1 if the group is missing
//   f.int16()                      without a group code: written as 0, skipped when reading
//   if (f.byte(72) == 1) f.text(3);     functions for numbers return the value, also when writing
//   f.flag(71, 4)                  one bit of a group's value
//   if (f.has(41)) f.real(41);     a bit that states whether the value follows
//   f.longText(1, 3)               DXF splits long texts: all parts except the last one are in group 3
//   f.name(2), f.nameOfRecord(2)   name of the record itself; name of another record, stored as a reference
//   f.int16(onlyInDwg)             a value that DXF lacks; changed objects keep it
//   f.newColor(62)                 a colour that older versions, too, store in the form of version 2004
//   f.softPointer(330, kWithNull)  keeps null references, in lists of a fixed length
//
// Lists. Each call uses the next group with that code.
//   for (int left = f.count(92); f.more(left);) f.point(10);
//   for (int left = f.countOf(10); f.more(left);) f.point(10);     if DXF doesn't store the length
//   f.part(1)                      nested lists: restricts what follows to the groups before the next group 1
//
// Differences between DXF and .dwg
//   f.subclass("AcDbArc")          starts another subclass; at the beginning, replaces the default one
//   f.constant(70, 64)             a group that only DXF has
//   f.byte(71), f.unlessZero()     a group that DXF leaves out if it is 0
//   f.drop([&] { f.real(40); })    values that DXF lacks
//   f.later([&] { f.point(11); }), …, f.held()             DXF has the group at the place of held(), or at the end.
//                                                          A number sets the order of several such groups
//   f.enclosed(302, "LEADER{", [&] { f.point(10); })       DXF encloses them in this text and 303 "}"
//   f.inOrder()                    DXF has all further groups in the same order, with names between them
//
// Where reading and writing differ, there are two overloads, for DwgReader& and DwgWriter&. They use the streams in
// f.source and f.object.
#pragma once
#include "database/files/dwg_reader.h"
#include "database/files/dwg_writer.h"
