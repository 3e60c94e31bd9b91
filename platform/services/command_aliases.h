// Short names of commands, from the file tarn.pgp: "L, *LINE".
#pragma once
#include "core/text.h"

OdString commandAliasFile();  // the one that the profile names, else the one found by its name; empty: none
void loadCommandAliases();    // also when somebody sets the variable RE-INIT to 16
