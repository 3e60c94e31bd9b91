// Values for fields about the drawing, its file and its layouts that aren't system variables.
#pragma once
#include "tables/value.h"

class OdDbDatabase;
class OdDbLayout;

// Returns false if the name is unknown. Names are "Author", "PaperSize", "CustomDP.Client" and so on.
bool drawingField(const OdString& name, const OdDbDatabase& drawing, const OdDbLayout* sheet, OdValue& value);

struct DrawingField {
  OdString name, caption;  // the caption is in English
};
std::vector<DrawingField> drawingFields(const OdDbDatabase& drawing);  // including the drawing's own properties
