#pragma once
#include "core/result.h"
#include "services/printable_area.h"

HostStatus getLayoutPrintableArea(SheetArea& area);  // of the sheet at work; its limits while it has no paper
