// Settings of the UCS icon per viewport.
#pragma once
#include "editor/active_viewport.h"

void changeIcons(const OdDbObjectIdArray& viewports, const std::function<void(ViewportValues&)>& change);
void setUcsIconOnViewports(int ucsicon, const OdDbObjectIdArray& viewports);
