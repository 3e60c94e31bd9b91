// The viewports at work: all tiles of the Model tab, or all viewports of the sheet with the sheet itself.
#pragma once
#include <functional>

#include "database/database.h"
#include "database/styles/view_records.h"

OdDbObjectIdArray viewportsOnScreen();
void changeIcons(const OdDbObjectIdArray& viewports,
                 const std::function<void(OdDbViewportTableRecord::Settings&)>& change);
void setUcsIconOnViewports(int ucsicon, const OdDbObjectIdArray& viewports);  // a value of UCSICON
