// What a new drawing begins with, and the dialog that offers it: empty drawings in the usual units, and the files in
// the template folder.
#pragma once
#include <optional>

#include "core/text.h"
#include "database/insertion_units.h"

struct DrawingStart {
  OdString file = {};                               // template; empty: none
  OdDb::UnitsValue unit = OdDb::kUnitsMillimeters;  // of an empty drawing

  OdString name() const;  // "Meters", or the path of the template
};

// An empty drawing in the unit with this name, in English or the current language.
std::optional<DrawingStart> emptyDrawingNamed(const OdString& typed);
// Null if the user cancelled. `last` is selected at first.
std::optional<DrawingStart> askDrawingStart(const DrawingStart& last);
