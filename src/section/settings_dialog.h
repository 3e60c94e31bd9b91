// Section Settings dialog: properties of the geometry that a section generates.
#pragma once
#include "database/id.h"

class CWnd;

struct SectionSettingsStart {
  OdDbObjectId section;         // null if none is selected yet
  int type = 1;                 // section type of OdDbSectionSettings
  bool isSectionFixed = false;  // whether the user can't select another section
};
void editSectionSettings(CWnd* parent, const SectionSettingsStart& start);
