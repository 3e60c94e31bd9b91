#pragma once
#include "database/id.h"

OdDbObjectId maximizedViewport();  // on the current sheet, maximized with VPMAX; null if there is none
