// A finished table, put into the drawing where the user wants it.
#pragma once
#include "tables/table.h"

// It follows the cursor until a point is given. Null: the user gave up, and the table is gone.
OdDbObjectId dragTableOnce(std::unique_ptr<OdDbTable> table);
