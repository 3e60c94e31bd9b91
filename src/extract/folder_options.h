// The dialogs beside the page with the sources: a folder of drawings, and what is looked into.
#pragma once
#include "extract/extraction.h"

class CWnd;

struct FolderOptions {
  OdString folder, wildcard = L"*.dwg";
  bool followsNew = false, withSubfolders = true, usesWildcard = false;

  bool matches(const OdString& file) const;  // the wildcard
  OdString remark() const;                   // " (wildcard - A*.DWG)"; empty without a wildcard
  // The drawings in the folder, from there on. Links are asked about where the work may not use what they lead to.
  std::vector<OdString> files(const OdString& work) const;
};
bool chooseFolder(FolderOptions& options, CWnd* parent);  // false: the user gave up
void editExtractionSettings(ExtractionSettings& settings, CWnd* parent);
