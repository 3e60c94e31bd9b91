#include "editor/texts_outside.h"

#include "annotation/dimension.h"
#include "annotation/multileader.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "editor/current_space.h"
#include "editor/views.h"
#include "entities/hit.h"
#include "entities/spatial_index.h"
#include "geometry/polygon.h"

namespace {

// Lettering: the object that is nothing else.
using Visit = std::function<void(const OdGePoint3d& at, const OdString& text, const OdDbEntity* lettering)>;
void forEachText(const OdDbEntity& entity, const Visit& visit) {
  if (const auto* insertion = castTo<OdDbBlockReference>(&entity)) {
    for (const OdDbAttribute* attribute : insertion->attributes())
      if (!attribute->isInvisible()) forEachText(*attribute, visit);
  } else if (const auto* text = castTo<OdDbText>(&entity)) {
    visit(text->position(), text->textString(), text);
  } else if (const auto* lines = castTo<OdDbMText>(&entity)) {
    visit(lines->location(), lines->text(), lines);
  } else if (const auto* dimension = castTo<OdDbDimension>(&entity)) {
    if (!dimension->dimensionText().empty()) visit(dimension->textPosition(), dimension->dimensionText(), nullptr);
  } else if (const auto* leader = castTo<OdDbMLeader>(&entity)) {
    visit(leader->contentPoint(), leader->text().text(), nullptr);
  }
}

}  // namespace

TextsOutside::TextsOutside() : view_(currentGsView()), window_(ViewPrism::all(view_)) {}

void TextsOutside::lookAt(const OdDbObjectIdArray& whole) {
  std::vector<std::pair<OdGePoint2d, OdString>> outside;
  Hit met;
  for (OdDbObjectId id : whole) {
    const auto entity = open<OdDbEntity>(id);
    if (!entity) continue;
    forEachText(*entity, [&](const OdGePoint3d& at, const OdString& text, const OdDbEntity* lettering) {
      const OdGePoint2d place = window_.seen(at).convert2d();
      if (text.empty() || isInside(window_.polygon, place)) return;
      if (!lettering || !hit(lettering, view_, window_, true, met)) outside.emplace_back(place, text);
    });
  }
  if (outside.empty()) return;
  const auto isMetIn = [&](const ViewPrism& region) {
    return std::ranges::any_of(whole, [&](OdDbObjectId id) {
      return isInView(id) && hit(open<OdDbEntity>(id).get(), view_, region, true, met);
    });
  };
  ViewPrism edge = window_;
  edge.isFence = true, edge.polygon.push_back(window_.polygon[0]);
  if (isMetIn(edge) || !isMetIn(window_)) return;
  // In the middle of the window it would show what lies beside it.
  const OdGeVector2d toMiddle = OdGePoint2d::kOrigin - window_.seen(met.point).convert2d();
  for (const auto& [place, text] : outside)
    if (!isInside(window_.polygon, place + toMiddle)) texts_.insert(text);
}

// Thousands may have been picked on the way to another view.
bool TextsOutside::isInView(OdDbObjectId id) {
  if (!inView_) {
    inView_.emplace();
    visit(lmutads::getCurrentSpaceId(), window_, [&](OdDbObjectId one) { return inView_->insert(one), true; });
  }
  return inView_->contains(id);
}

OdString TextsOutside::list() const {
  OdString all;
  for (const OdString& text : texts_) all += (all.empty() ? L"" : L", ") + text;
  all.replace(L"\r", L""), all.replace(L"\n", L" ");
  return all;
}
