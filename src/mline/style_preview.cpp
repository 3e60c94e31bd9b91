#include "mline/style_preview.h"

#include "database/dictionary.h"
#include "database/styles/mline_style.h"
#include "entities/mline.h"

void StylePreview::show(const OdDbMlineStyle& style) {
  auto copy = std::make_unique<OdDbMlineStyle>();
  copy->setStartAngle(style.startAngle());
  copy->setEndAngle(style.endAngle());
  copy->set(style, false);
  double width = 0;
  for (int i = 0; i < style.numElements(); ++i) {
    const OdDbMlineStyle::Element& element = style.elementAt(i);
    copy->setElement(i, element.offset, element.color, drawing_.getLinetypeContinuousId());
    width = std::max(width, style.elementAt(0).offset - element.offset);
  }
  if (width <= 0) width = 1;
  const OdDbObjectId id =
      drawing_.getMLStyleDictionary(OdDb::kForWrite)->setAt(L"PREVIEW", std::move(copy))->objectId();

  auto line = std::make_unique<OdDbMline>();
  line->setDatabaseDefaults(&drawing_);
  line->setStyle(id);
  line->setJustification(OdDbMline::kZero);
  for (const double x : {-2.75, 0.0, 2.75}) line->appendSeg({x * width, 0, 0});
  setEntity(std::move(line));
}
