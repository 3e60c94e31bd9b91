// Cell styles that every table style has show under names of their own.
#pragma once
#include "core/text.h"

OdString shownCellStyle(const OdString& name);
OdString cellStyleOfShown(const OdString& shown);  // other names as they are
