// How underlays are called in the drawing: "plan - 2" is page 2 of the file that has the name "plan" there.
#pragma once
#include "core/text.h"
#include "database/id.h"

// The name for a file. One that the drawing knows keeps the name that it has there; the name of another file leads to
// one with a number, and isTaken says so.
OdString underlayNameFor(const OdString& path, bool* isTaken = nullptr);
bool isUnderlayNameFree(const OdString& name, const OdString& path);  // no other file has it
OdString freeUnderlayName(const OdString& name, const OdString& path);

struct PdfPageDefinition {
  OdString key, path;  // of its file
  OdDbObjectId id;
};
std::vector<PdfPageDefinition> pdfPageDefinitions();  // those whose files are there

// The definition of a page; one that the drawing has already is used again.
OdDbObjectId definePdfPage(const OdString& name, const OdString& path, const OdString& savedPath, const OdString& page);
