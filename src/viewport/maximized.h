#pragma once
#include "database/id.h"

OdDbObjectId maximizedViewport();  // of the current sheet, as large as the screen since VPMAX; null: none
