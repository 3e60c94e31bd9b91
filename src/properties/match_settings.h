// The property groups that MATCHPROP copies. They apply to all drawings until the program ends.
#pragma once
#include "core/text.h"

class OdDbEntity;

uint32_t matchGroups();  // bits of OdDbMatchProperties::Flags
OdString matchSettingsText();
// Opens the settings dialog and prints the new settings at the command line.
void showMatchPropSettings(const OdDbEntity& source);
