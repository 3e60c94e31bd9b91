// The text of a table's cell, edited in place.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

HostStatus editCellText(OdDbObjectId table, int row, int column);  // RTCAN: it stays as it was
