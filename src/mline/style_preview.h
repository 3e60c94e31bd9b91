// A dialog control that shows a preview of a multiline style.
#pragma once
#include "controls/entity_preview.h"
#include "database/database.h"

class OdDbMlineStyle;

class StylePreview : public CKvUiPreviewStatic {
 public:
  void show(const OdDbMlineStyle& style);

 private:
  // a temporary drawing, because the style may not be in one yet
  OdDbDatabase drawing_{true, true};
};
