// Shared functions of the section plane commands.
#pragma once
#include "core/translation.h"
#include "solids/section_plane.h"

// Prints `refusal` and returns false in paper space.
bool checkModelSpace(const Text& refusal);

struct SectionQuestion {
  Text ask, wrongObject;
};
OdDbObjectId selectedSection();  // the section plane if it is the only selected object, otherwise null
OdDbObjectId pickSection(const SectionQuestion& question);  // returns null on Enter or Esc
// Returns the preselected section plane or lets the user pick one.
OdDbObjectId askSection(const SectionQuestion& question);

// Adjusts the hatch scale of new settings to the size of the section: patterns are designed for paper, so they are too
// dense for buildings and too coarse for drawings in metres.
void fitHatches(OdDbSectionSettings& settings, int type, const OdDbSection& section);
