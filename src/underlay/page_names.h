// How underlays are called in the drawing: "plan - 2" is page 2 of the file that has the name "plan" there.
#pragma once
#include "database/id.h"
#include "underlay/underlay_kinds.h"

// The name for a file. One that the drawing knows keeps the name that it has there; the name of another file leads to
// one with a number, and isTaken says so.
OdString underlayNameFor(const UnderlayKind& kind, const OdString& path, bool* isTaken = nullptr);
bool isUnderlayNameFree(const UnderlayKind& kind, const OdString& name, const OdString& path);  // no other file has it
OdString freeUnderlayName(const UnderlayKind& kind, const OdString& name, const OdString& path);

struct PageDefinition {
  OdString key, path;  // of its file
  OdDbObjectId id;
};
std::vector<PageDefinition> pageDefinitions(const UnderlayKind& kind);  // those whose files are there

// The definition of a page; one that the drawing has already is used again.
OdDbObjectId definePage(const UnderlayKind& kind, const OdString& name, const OdString& path, const OdString& savedPath,
                        const OdString& page);
