// Finds and picks blocks with attributes.
#pragma once
#include "core/result.h"
#include "database/id.h"

bool isAttributedBlock(OdDbObjectId block);   // has definitions, or references with attributes
OdDbObjectIdArray collectAttributedBlocks();  // ordinary named blocks that have definitions
// Asks the user to pick a reference to one of these blocks. Returns RTNONE on Enter, RTCAN on Esc.
HostStatus pickAttributedReference(const OdDbObjectIdArray& blocks, OdDbObjectId& reference, OdDbObjectId& block);
