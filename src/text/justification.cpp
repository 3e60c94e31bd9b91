#include "text/justification.h"

#include "blocks/attribute.h"
#include "core/resbuf.h"
#include "entities/plane_image.h"
#include "graphics/text_shape.h"
#include "graphics/text_style.h"

OdGePoint3d mtextLocationForAttachment(const OdDbMText& text, OdDbMText::AttachmentPoint target) {
  const int from = text.attachment() - 1, to = target - 1;
  const double across = (to % 3 - from % 3) / 2.0, down = (to / 3 - from / 3) / 2.0;
  const OdGeVector3d x = text.direction(), y = text.normal().crossProduct(x);
  return text.location() + x * (text.actualWidth() * across) - y * (text.actualHeight() * down);
}

void setAttachmentKeepPosition(OdDbMText& text, OdDbMText::AttachmentPoint target) {
  const OdGePoint3d location = mtextLocationForAttachment(text, target);
  text.setAttachment(target);
  text.setLocation(location);
}

// For multiline attributes; returns false for others.
static bool justifyLines(OdDbText& text, OdDbMText::AttachmentPoint target) {
  if (auto attribute = castTo<OdDbAttribute>(&text)) {
    auto lines = attribute->getMTextAttribute();
    if (!lines) return false;
    setAttachmentKeepPosition(*lines, target);
    attribute->setMTextAttribute(std::move(lines));
    return true;
  }
  auto definition = castTo<OdDbAttributeDefinition>(&text);
  auto lines = definition ? definition->getMTextAttributeDefinition() : nullptr;
  if (!lines) return false;
  setAttachmentKeepPosition(*lines, target);
  definition->setMTextAttributeDefinition(std::move(lines));
  return true;
}

static OdGeVector3d measuredLine(const OdDbText& text) {
  const auto* definition = castTo<OdDbAttributeDefinition>(&text);
  const OdString& shown = definition ? definition->tag() : text.textString();
  const OdGiTextStyle style = text.drawnStyle();
  if (style.isVertical) return {};
  return ecsDirection(text.rotation(), text.normal()) * measureText(style, shown).end.x;
}

void setTextJustificationKeepPosition(OdDbText& text, const TextJustification& justification) {
  if (justifyLines(text, justification.attachment)) return;
  if (text.horizontalMode() == justification.horizontal && text.verticalMode() == justification.vertical) return;
  const OdGePoint3d place = text.position();
  if (justification.needsTwoPoints()) {
    const OdGeVector3d line = measuredLine(text);
    text.setHorizontalMode(OdDbText::kLeft);
    text.setVerticalMode(OdDbText::kBaseline);
    text.setPosition(place);
    text.setAlignmentPoint(place + line);
    if (justification.horizontal == OdDbText::kAligned) text.setWidthFactor(1);
  }
  text.setHorizontalMode(justification.horizontal);
  text.setVerticalMode(justification.vertical);
  text.transformBy(OdGeMatrix3d::translation(place - text.position()));
}

const OdResBufList& justifiableTexts() {
  static const OdResBufList filter{{-4, L"<OR"},   {0, L"ATTDEF"}, {0, L"TEXT"},  {0, L"MTEXT"}, {-4, L"<AND"},
                                   {0, L"INSERT"}, {66, 1},        {-4, L"AND>"}, {-4, L"OR>"}};
  return filter;
}
