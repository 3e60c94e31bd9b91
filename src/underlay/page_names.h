// Names of underlay definitions: "plan - 2" is page 2 of the file with the name "plan".
#pragma once
#include "database/id.h"
#include "underlay/underlay_kinds.h"

// Returns the existing name if the drawing refers to this file already. If another file has that name, appends a number
// and sets `isTaken`.
OdString underlayNameFor(const UnderlayKind& kind, const OdString& path, bool* isTaken = nullptr);
// Whether no other file uses this name.
bool isUnderlayNameFree(const UnderlayKind& kind, const OdString& name, const OdString& path);
OdString freeUnderlayName(const UnderlayKind& kind, const OdString& name, const OdString& path);

struct PageDefinition {
  OdString key, path;  // path of the file
  OdDbObjectId id;
};
std::vector<PageDefinition> pageDefinitions(const UnderlayKind& kind);  // only those whose file exists

// Returns the existing definition of a page or creates one.
OdDbObjectId definePage(const UnderlayKind& kind, const OdString& name, const OdString& path, const OdString& savedPath,
                        const OdString& page);
