#include "database/styles/text_style.h"

#include "core/path.h"
#include "database/open.h"
#include "graphics/text_style.h"

void giFromDbTextStyle(OdGiTextStyle& style, const OdDbTextStyleTableRecord* record) {
  style = {};
  if (!record) return;
  style.styleName = record->getName();
  style.fileName = record->fileName();
  style.bigFontFileName = record->bigFontFileName();
  record->font(style.typeface, style.bold, style.italic, style.charset, style.pitchAndFamily);
  for (OdString* name : {&style.styleName, &style.fileName, &style.bigFontFileName, &style.typeface})
    if (name->size() > longestFontName) *name = fileName(*name).left(longestFontName);
  style.textSize = record->textSize();
  style.xScale = record->xScale();
  style.obliquingAngle = record->obliquingAngle();
  style.isVertical = record->isVertical();
  style.isBackward = record->flagBits() & 2;
  style.isUpsideDown = record->flagBits() & 4;
}

OdGiTextStyle textStyleOf(OdDbObjectId id) {
  OdGiTextStyle style;
  if (auto record = open<OdDbTextStyleTableRecord>(id)) giFromDbTextStyle(style, record.get());
  return style;
}
