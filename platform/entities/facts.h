// How LIST words its values.
#pragma once
#include "core/units.h"
#include "geometry/point.h"

OdString pointText(const OdGePoint3d& point);
OdString vectorText(const OdGeVector3d& vector);
OdString yesText(bool yes);
OdString scaleText(double scale);  // with four digits that count, however few places the drawing shows
