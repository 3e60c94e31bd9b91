// How the objects of .dwg files are described: by one function for each class, which both reads and writes. It lists
// the values in the order of the file, by their DXF groups, to a DwgReader or a DwgWriter, which have the same
// functions:
//
//   void circle(auto& f) { f.point(10), f.real(40), f.thickness(39), f.direction(210); }
//
// Such a list is one statement, with commas between its values: the only place where the project has them.
// A new value needs a place there, with the version that brought it: if (f.since(OdDb::k2007)) f.real(46);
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
//   f.int16()                      without a group: written as 0, and passed when read
//   if (f.byte(72) == 1) f.text(3);     numbers are returned, in both directions
//   f.flag(71, 4)                  a bit of a group
//   if (f.has(41)) f.real(41);     a bit that tells whether DXF has the group
//   f.longText(1, 3)               DXF splits it: all parts but the last are in group 3
//   f.name(2), f.nameOfRecord(2)   of the record itself, and of another one that the file refers to
//   f.int16(onlyInDwg)             a value that DXF lacks, which changed objects keep
//   f.newColor(62)                 a colour that has the form of version 2004 in older files, too
//   f.softPointer(330, kWithNull)  in lists where references to nothing count
//
// Lists. Each call takes the next group with its number.
//   for (int left = f.count(92); f.more(left);) f.point(10);
//   for (int left = f.countOf(10); f.more(left);) f.point(10);     if DXF doesn't tell the length
//   f.part(1)                      in lists of lists: what follows up to the next group 1
//
// Where DXF differs
//   f.subclass("AcDbArc")          what follows belongs to that class. At the beginning it replaces the usual class
//   f.constant(70, 64)             a group that only DXF has
//   f.byte(71), f.unlessZero()     a group that DXF leaves out if it is 0
//   f.drop([&] { f.real(40); })    what DXF doesn't have
//   f.later([&] { f.point(11); }), …, f.held()             DXF has the group only there, or at the end. If several
//                                                          have another order there, a number tells their places
//   f.enclosed(302, "LEADER{", [&] { f.point(10); })       DXF puts them between this text and 303 "}"
//   f.inOrder()                    DXF has all that follows in this order, with names between
//
// Where reading and writing differ, there are two functions of the same name, for DwgReader& and for DwgWriter&. They
// use the streams in f.source and f.object.
#pragma once
#include "database/files/dwg_reader.h"
#include "database/files/dwg_writer.h"
