// The dialogs beside the page with the sources: a folder of drawings, and what is looked into.
#pragma once
#include "extract/extraction.h"

class CWnd;

struct FolderOptions {
  OdString folder, wildcard = L"*.dwg";
  bool followsNew = false, withSubfolders = true, usesWildcard = false;

  bool matches(const OdString& file) const;  // the wildcard
  OdString remark() const;                   // " (wildcard - A*.DWG)"; empty without a wildcard
  std::vector<OdString> files() const;       // the drawings in the folder, from there on
};
bool chooseFolder(FolderOptions& options, CWnd* parent);  // false: the user gave up
void editExtractionSettings(ExtractionSettings& settings, CWnd* parent);
