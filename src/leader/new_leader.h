// Creates leaders in the current dimension style. They are annotative if the style is.
#pragma once
#include <memory>

#include "database/id.h"

class OdDbLeader;

std::unique_ptr<OdDbLeader> newLeader();  // returns null if there is no drawing
OdDbObjectId addLeader(std::unique_ptr<OdDbLeader> leader);
