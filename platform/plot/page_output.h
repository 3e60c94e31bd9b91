// The current space as a page of a file.
#pragma once
#include "core/text.h"
#include "database/id.h"

// .pdf or .eps, as the extension says; paper, part and pens as the page setup says. A model without one is printed as
// it is looked at, and its scale told. False when the file can't be written.
bool writePage(std::wstring_view path);
// All sheets that show something, in the order of their tabs, as pages of one .pdf file. False as above; when they are
// all empty, the current space is the only page.
bool writeSheets(std::wstring_view path);

// Which files were missing when what is written was drawn, since takeDrawnWithout: a script fails by it.
void tellMissingParts(std::wstring_view path);

class OdDbLayout;
OdGeExtents2d paperOf(const OdDbLayout& sheet);           // what lies below it, in its coordinates
OdGeExtents2d printablePaperOf(const OdDbLayout& sheet);  // what of it is printed
