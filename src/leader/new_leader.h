// New leaders: in the current dimension style, annotative as it is.
#pragma once
#include <memory>

#include "database/id.h"

class OdDbLeader;

std::unique_ptr<OdDbLeader> newLeader();  // null without a drawing
OdDbObjectId addLeader(std::unique_ptr<OdDbLeader> leader);
