// The formats in which commands offer to write a drawing.
#pragma once
#include "database/filer.h"
#include "windows/file_dialog.h"

struct SaveFormat {
  OdString description;
  bool isDxf;
  OdDb::DwgVersion version;
};
std::vector<SaveFormat> saveFormats();                    // .dwg before .dxf, the newest first
void fillDwgSaveFormatFilters(CNavFilterArray& filters);  // one for each of them
