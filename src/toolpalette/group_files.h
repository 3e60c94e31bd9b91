// Palettes and groups of palettes as files for others.
#pragma once
#include "toolpalette/scheme.h"

// A folder of its own in this one, with all that the tools need. Empty, or why it can't be written.
OdString exportPalette(const YbTcPalette& palette, const OdString& folder);
OdString exportedFolder(const YbTcPalette& palette, const OdString& folder);
bool importPalettes(const OdString& folder, YbTcScheme& into);  // false when there are none

// Groups name their palettes only by their identities. What the scheme lacks is left out.
bool exportGroups(const std::vector<YbTcCatalog*>& groups, const OdString& file);
bool importGroups(const OdString& file, YbTcScheme& into);
