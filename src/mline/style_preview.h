// What a multiline style looks like, in a control of a dialog.
#pragma once
#include "controls/entity_preview.h"
#include "database/database.h"

class OdDbMlineStyle;

class StylePreview : public CKvUiPreviewStatic {
 public:
  void show(const OdDbMlineStyle& style);

 private:
  // A drawing of its own: the style is perhaps in none yet.
  OdDbDatabase drawing_{true, true};
};
