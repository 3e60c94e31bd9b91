// Command aliases from the file tarn.pgp, such as "L, *LINE".
#pragma once
#include "core/text.h"

OdString commandAliasFile();  // the file named in the profile, else the one found by its name; empty if there is none
void loadCommandAliases();    // also called when the variable RE-INIT is set to 16
