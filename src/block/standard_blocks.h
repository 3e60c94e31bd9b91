// Standard blocks: arrowheads of dimensions and leaders, and callouts and tags of multileaders. They are created when
// first used; an existing block isn't changed.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

// 1 "_ClosedBlank" to 19 "_None". Null for 0, the arrowhead without a block, and for invalid numbers.
OdDbObjectId createStandardArrowBlock(int number);
// Localised name of an arrowhead, with or without underscore; names of other blocks aren't changed.
CString arrowDisplayName(const CString& blockName);
// Converts a typed name, in either form, to the value of dimension variables; "." for the arrowhead without a block.
// False if it is unknown.
bool arrowFromText(CString text, CString& name);

// 1 "_DetailCallout" to 6 "_TagTriangle".
OdDbObjectId createPredefBlock(int number);
CString predefBlockDisplayName(const CString& blockName);

// RAII guard around dialogs whose lists create blocks: deletes the new blocks that nothing uses in the end.
class UnusedBlockCleanup {
 public:
  UnusedBlockCleanup();
  UnusedBlockCleanup(const UnusedBlockCleanup&) = delete;
  ~UnusedBlockCleanup();

 private:
  const OdDbObjectIdArray before_;
};

bool databaseHasBlock(std::wstring_view name, const OdDbDatabase* database);
