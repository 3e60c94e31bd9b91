#include "controls/save_formats.h"

#include "core/translation.h"
#include "database/database.h"
#include "editor/document.h"

std::vector<SaveFormat> saveFormats() {
  return {{L"2018 DWG", false, OdDb::k2018}, {L"2013 DWG", false, OdDb::k2013}, {L"2010 DWG", false, OdDb::k2010},
          {L"2007 DWG", false, OdDb::k2007}, {L"2004 DWG", false, OdDb::k2004}, {L"2000 DWG", false, OdDb::k2000},
          {L"R14 DWG", false, OdDb::kR14},   {L"2018 DXF", true, OdDb::k2018},  {L"2013 DXF", true, OdDb::k2013},
          {L"2010 DXF", true, OdDb::k2010},  {L"2007 DXF", true, OdDb::k2007},  {L"2004 DXF", true, OdDb::k2004},
          {L"2000 DXF", true, OdDb::k2000},  {L"R12 DXF", true, OdDb::kR12}};
}

void fillDwgSaveFormatFilters(CNavFilterArray& filters) {
  for (const SaveFormat& format : saveFormats())
    filters.push_back({format.description, format.isDxf ? L"*.dxf" : L"*.dwg"});
}
