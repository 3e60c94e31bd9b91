// The file formats in which drawings are saved. A drawing keeps its version; new ones get OdDb::kDefaultVersion.
#pragma once
#include "database/filer.h"
#include "windows/file_dialog.h"

class OdDbDatabase;

struct SaveFormat {
  bool isDxf;
  OdDb::DwgVersion version;
  bool operator==(const SaveFormat&) const = default;
};

// The formats that dialogs offer, in this order. Setups and the profile store their indices.
constexpr SaveFormat saveFormats[] = {
    {false, OdDb::k2018}, {false, OdDb::k2013}, {false, OdDb::k2010}, {false, OdDb::k2007}, {false, OdDb::k2004},
    {false, OdDb::k2000}, {false, OdDb::kR14},  {true, OdDb::k2018},  {true, OdDb::k2013},  {true, OdDb::k2010},
    {true, OdDb::k2007},  {true, OdDb::k2004},  {true, OdDb::k2000},  {true, OdDb::kR12}};
constexpr int dwgFormatCount = 7;

OdString nameOfVersion(int version);                    // "2013"; `version` is an OdDb::DwgVersion
OdDb::DwgVersion versionNamed(std::wstring_view name);  // of a name that nameOfVersion returns

// The format in which a drawing is saved under that path, unless the user chooses another version.
SaveFormat usualFormat(const OdDbDatabase& drawing, const OdString& path);

// Adds a filter for each of saveFormats. Returns the index of the one that fits the current drawing.
int fillDwgSaveFormatFilters(CNavFilterArray& filters);
