// Before 2007 DXF files hold the background and the frame of a text among its extended data, where only this program
// looks for them: others show none.
#pragma once
#include "core/resbuf.h"

// Each group of the background followed by its value.
OdResBufList withTextBackground(OdResBufList data, const OdResBufList& background);
// Takes it out of the data again. Empty: there is none.
OdResBufList takeTextBackground(OdResBufList& data);
