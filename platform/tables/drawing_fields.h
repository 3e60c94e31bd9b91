// What fields tell of the drawing, its file and its sheets, beside system variables.
#pragma once
#include "tables/value.h"

class OdDbDatabase;
class OdDbLayout;

// False when no such name is known: "Author", "PaperSize", "CustomDP.Client" …
bool drawingField(const OdString& name, const OdDbDatabase& drawing, const OdDbLayout* sheet, OdValue& value);
