// What fields tell of the drawing, its file and its sheets, beside system variables.
#pragma once
#include "tables/value.h"

class OdDbDatabase;
class OdDbLayout;

// False when no such name is known: "Author", "PaperSize", "CustomDP.Client" …
bool drawingField(const OdString& name, const OdDbDatabase& drawing, const OdDbLayout* sheet, OdValue& value);
bool dependsOnSheet(const OdString& code);  // the codes of a field name what differs from sheet to sheet
bool tellsWhenPlotted(const OdString& code);
