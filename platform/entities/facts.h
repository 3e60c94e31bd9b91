// Formats values for the LIST command.
#pragma once
#include "core/units.h"
#include "geometry/point.h"

OdString pointText(const OdGePoint3d& point);
OdString vectorText(const OdGeVector3d& vector);
OdString yesText(bool yes);
OdString scaleText(double scale);  // four significant digits, regardless of LUPREC
