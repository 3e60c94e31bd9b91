// File formats offered when a command saves a drawing.
#pragma once
#include "database/filer.h"
#include "windows/file_dialog.h"

struct SaveFormat {
  OdString description;
  bool isDxf;
  OdDb::DwgVersion version;
};
std::vector<SaveFormat> saveFormats();                    // .dwg before .dxf, newest version first
void fillDwgSaveFormatFilters(CNavFilterArray& filters);  // adds a filter for each .dwg and .dxf format
