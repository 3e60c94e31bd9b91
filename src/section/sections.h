// What the commands on section planes share.
#pragma once
#include "solids/section_plane.h"
#include "windows/resources.h"

// False, after the message, on a sheet.
bool isInModelSpace(const Text& refusal);

struct SectionQuestion {
  Text ask, wrongObject;
};
// The one that is selected already, or the one that the user picks. Null: Enter or Esc.
OdDbObjectId askSection(const SectionQuestion& question);
