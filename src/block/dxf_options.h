// Prompts for the options of a DXF file on the command line.
#pragma once
#include "block/written_drawing.h"

HostStatus askDxfOptions(WblockSaveOptions& options);
OdString formatSaveFormatName(const WblockSaveOptions& options);  // describes the options in one line
