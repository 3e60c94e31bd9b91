// New leaders: in the current dimension style, annotative as it is.
#pragma once
#include <memory>

#include "database/id.h"

class DimensionSettings;
class OdDbLeader;

std::unique_ptr<OdDbLeader> newLeader();  // null without a drawing
OdDbObjectId addLeader(std::unique_ptr<OdDbLeader> leader);

// A scale of 0 leaves it to the layout: what is made in a viewport of a sheet has its size on the sheet.
double layoutScale();
void takeLayoutScale(DimensionSettings& settings);
