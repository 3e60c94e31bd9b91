// Writes layouts and the model to PDF and EPS files.
#pragma once
#include "core/text.h"
#include "database/id.h"

// Writes the current space as a page; the extension determines the format (.pdf or .eps). Paper, area and pens come
// from the page setup. A model without one is plotted as it is displayed, and the scale is printed. Returns false if
// the file can't be written.
bool writePage(std::wstring_view path);
// Writes all layouts that aren't empty as pages of one PDF file, in tab order. If all are empty, writes the current
// space. Returns false if the file can't be written.
bool writeLayouts(std::wstring_view path);

// Reports the files that were missing when the page was drawn, since the last takeMissingFiles(). This makes a script
// fail.
void printMissingParts(std::wstring_view path);

class OdDbLayout;
OdGeExtents2d paperOf(const OdDbLayout& layout);  // rectangle of the paper in layout coordinates
OdGeExtents2d printablePaperOf(const OdDbLayout& layout);
