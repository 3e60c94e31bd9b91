// Localised display names for the cell styles that exist in every table style.
#pragma once
#include "core/text.h"

OdString shownCellStyle(const OdString& name);
OdString cellStyleOfShown(const OdString& shown);  // the reverse; other names are not changed
