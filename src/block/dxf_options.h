// How a DXF file is to be written, asked at the command line.
#pragma once
#include "block/written_drawing.h"

HostStatus askDxfOptions(WblockSaveOptions& options);
OdString formatSaveFormatName(const WblockSaveOptions& options);  // the options in one line
