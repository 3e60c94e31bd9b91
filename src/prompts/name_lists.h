// The named things of the drawing, as lists to choose from, and how typed words are matched with them.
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

// "Normal" first, then the others in order.
OdArray<OdString> collectPlotStyleNames();
// All in order; with ByLayer and ByBlock where the drawing names its plot styles, else when they are asked for.
OdArray<OdString> collectPlotStyleNamesWithBy(bool withByNames);
bool isPlotStyleNameKnown(const OdString& name);
// Of the drawing. One that only the table of the layout knows gets its name there. Null: unknown.
OdDbObjectId plotStyleNamed(const OdString& name);
// Of the layout at work; empty when plot styles go by their own names.
OdString getCurrentStyleSheetName();

// The user's form of a name that the system gives itself; the text as it is when it is none.
OdString getReservedStringCopy(const OdString& text);

// The first word that the text abbreviates, or -1. "_" alone is none.
int matchKeywordPrefix(const OdString& text, const OdArray<OdString>& words);
// Empty pieces count. Without a delimiter the text is one piece.
OdArray<OdString> splitString(const OdString& text, const OdString& delimiter);
