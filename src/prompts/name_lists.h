// Lists of named objects in the drawing (layers, linetypes, text styles, …), and functions to match typed words.
#pragma once
#include "core/array.h"
#include "core/short_list.h"
#include "core/text.h"
#include "database/id.h"

struct NamedItem {
  OdString name;
  OdDbObjectId id;
};
using NamedItems = OdArray<NamedItem>;

NamedItems getLayerNameList();
NamedItems getLinetypeNameList();
NamedItems getTextStyleNameList();
NamedItems getMaterialNameList();
NamedItems getGroupNameList();
OdString getDrawingFullPath();  // of the current drawing

// Sorted, but with "Normal" first.
OdArray<OdString> collectPlotStyleNames();
// Sorted. Includes ByLayer and ByBlock if `withByNames` is set or the drawing uses named plot styles.
OdArray<OdString> collectPlotStyleNamesWithBy(bool withByNames);
// Of the drawing. One that only the table of the layout knows gets its name there. Null: unknown.
OdDbObjectId plotStyleNamed(const OdString& name);
OdDbObjectId addPlotStyle(const OdString& name);  // or the existing one; the table needn't know it
// Plot style table of the current layout; empty if there is none.
OdString getCurrentStyleSheetName();

// Translates a reserved name to the user's language. Other texts are returned unchanged.
OdString getReservedStringCopy(const OdString& text);

// Index of the first word that begins with the text, or -1. "_" alone doesn't match.
int matchKeywordPrefix(const OdString& text, const OdArray<OdString>& words);
// Keeps empty parts. If the delimiter doesn't occur, returns the whole text.
OdArray<OdString> splitString(const OdString& text, const OdString& delimiter);
