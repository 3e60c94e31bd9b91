// The blocks that every drawing can have: arrowheads of dimensions and leaders, callouts and tags of multileaders. They
// are made when somebody uses them; one that the drawing has stays as it is.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

// 1 "_ClosedBlank" to 19 "_None". Null for 0, the arrowhead without a block, and all others.
OdDbObjectId createStandardArrowBlock(int number);
// The name that users see, also for "Dot" without its underscore; the name of another block as it is.
CString arrowDisplayName(const CString& blockName);
// What was typed, either name, as the variables of dimensions take it; "." for the arrowhead without a block. False for
// an unknown one.
bool arrowFromText(CString text, CString& name);

// 1 "_DetailCallout" to 6 "_TagTriangle".
OdDbObjectId createPredefBlock(int number);
CString predefBlockDisplayName(const CString& blockName);

// Lists make the blocks that are chosen in them. Those that nothing uses in the end go again.
class ChosenStandardBlocks {
 public:
  ChosenStandardBlocks();
  ChosenStandardBlocks(const ChosenStandardBlocks&) = delete;
  ~ChosenStandardBlocks();

 private:
  const OdDbObjectIdArray before_;
};

bool databaseHasBlock(std::wstring_view name, const OdDbDatabase* database);
