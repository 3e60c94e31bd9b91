// What the commands on section planes share.
#pragma once
#include "core/translation.h"
#include "solids/section_plane.h"

// False, after the message, on a sheet.
bool isInModelSpace(const Text& refusal);

struct SectionQuestion {
  Text ask, wrongObject;
};
OdDbObjectId selectedSection();                             // the only object that is selected already; or null
OdDbObjectId pickSection(const SectionQuestion& question);  // null: Enter or Esc
OdDbObjectId askSection(const SectionQuestion& question);   // the selected one, or the one that the user picks

// New settings: patterns are made for paper, so that those of houses need larger ones and those in metres smaller ones.
void fitHatches(OdDbSectionSettings& settings, int type, const OdDbSection& section);
