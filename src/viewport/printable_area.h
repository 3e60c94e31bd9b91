#pragma once
#include "core/result.h"
#include "services/printable_area.h"

HostStatus getLayoutPrintableArea(LayoutArea& area);  // of the current sheet; its limits if it has no paper size
