// Which groups of properties MATCHPROP copies, for all drawings until the program ends.
#pragma once
#include "core/text.h"

class OdDbEntity;

uint32_t matchGroups();  // OdDbMatchProperties::Flags
OdString matchSettingsText();
// The dialog, and then the new settings at the command line.
void showMatchPropSettings(const OdDbEntity& source);
