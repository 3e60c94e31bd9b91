// A picked object may have texts that the user has filled in far away: an attribute, or what a dimension says. Those
// outside of the window are to be told, unless he sees at its edge that the object goes on there.
#pragma once
#include "core/text.h"
#include "database/id.h"

OdString textsOutsideWindow(const OdDbObjectIdArray& picked);  // listed; empty: none
