// The oldest files keep the view of a sheet's viewport in extended data.
#pragma once
#include "core/resbuf.h"

OdResBufList oldestViewportData(const OdResBufList& groups);    // of the viewport's own groups
OdResBufList viewportGroups(const OdResBufList& extendedData);  // the way back; empty when there is no such data
