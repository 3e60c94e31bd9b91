// Dialogs of the source page: a folder of drawings, and the settings of the scan.
#pragma once
#include "extract/extraction.h"

class CWnd;

struct FolderOptions {
  OdString folder, wildcard = L"*.dwg";
  bool followsNew = false, withSubfolders = true, usesWildcard = false;

  bool matches(const OdString& file) const;  // the wildcard
  OdString remark() const;                   // " (wildcard - A*.DWG)"; empty without a wildcard
  std::vector<OdString> files() const;       // relative paths of the drawings in the folder
};
bool chooseFolder(FolderOptions& options, CWnd* parent);  // false: cancelled
void editExtractionSettings(ExtractionSettings& settings, CWnd* parent);
