// The section settings: how the pieces of a section look.
#pragma once
#include "database/id.h"

class CWnd;

struct SectionSettingsStart {
  OdDbObjectId section;         // null: none yet
  int type = 1;                 // of OdDbSectionSettings
  bool isSectionFixed = false;  // no other one can be picked
};
void editSectionSettings(CWnd* parent, const SectionSettingsStart& start);
