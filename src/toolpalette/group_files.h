// Exports and imports palettes and groups of palettes.
#pragma once
#include "toolpalette/scheme.h"

// Creates a subfolder with the palette and all files that its tools need. Returns the path that couldn't be written, or
// an empty string.
OdString exportPalette(const YbTcPalette& palette, const OdString& folder);
OdString exportedFolder(const YbTcPalette& palette, const OdString& folder);
bool importPalettes(const OdString& folder, YbTcScheme& into);  // returns false if the folder contains no palette

// Group files only contain the ids of palettes. Importing skips palettes that `into` doesn't have.
bool exportGroups(const std::vector<YbTcCatalog*>& groups, const OdString& file);
bool importGroups(const OdString& file, YbTcScheme& into);
