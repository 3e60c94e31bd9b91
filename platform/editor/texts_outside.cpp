#include "editor/texts_outside.h"

#include <optional>
#include <set>
#include <unordered_set>

#include "annotation/dimension.h"
#include "annotation/multileader.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "editor/current_space.h"
#include "editor/views.h"
#include "entities/hit.h"
#include "entities/spatial_index.h"
#include "geometry/polygon.h"
#include "graphics/view.h"

namespace {

struct Written {
  OdString text;
  OdGePoint3d at;
  OdDbObjectId letters;  // null: a part of what it belongs to
};

std::vector<Written> textsOf(const OdDbEntity& entity) {
  std::vector<Written> texts;
  if (const auto* insertion = castTo<OdDbBlockReference>(&entity)) {
    for (const OdDbAttribute* attribute : insertion->attributes()) {
      const OdDbObjectId id = attribute->objectId();
      if (!attribute->isInvisible() && !lmutads::isObjFrozened(id) && !lmutads::isObjOffed(id))
        texts.push_back({attribute->textString(), attribute->position(), id});
    }
  } else if (const auto* leader = castTo<OdDbMLeader>(&entity)) {
    texts.push_back({leader->text().text(), leader->contentPoint(), {}});
  } else if (const auto* dimension = castTo<OdDbDimension>(&entity)) {
    const OdString& typed = dimension->dimensionText();
    if (!typed.empty() && typed != L"<>") texts.push_back({typed, dimension->textPosition(), {}});
  }
  return texts;
}

class TextsOutside {
 public:
  void lookAt(OdDbObjectId picked);
  OdString list() const;

 private:
  bool isInView(OdDbObjectId id);

  const OdGsView view_ = currentGsView();
  const ViewPrism window_ = ViewPrism::all(view_);
  std::optional<std::unordered_set<OdDbObjectId>> inView_;
  std::set<OdString> texts_;
};

void TextsOutside::lookAt(OdDbObjectId id) {
  const auto entity = open<OdDbEntity>(id);
  std::vector<Written> texts = entity ? textsOf(*entity.get()) : std::vector<Written>();
  const auto isInWindow = [&](const Written& one, const OdGeVector2d& offset) {
    return isInside(window_.polygon, window_.seen(one.at).convert2d() + offset);
  };
  std::erase_if(texts, [&](const Written& one) { return one.text.empty() || isInWindow(one, {}); });
  if (texts.empty() || !isInView(id)) return;
  Hit met;
  const auto isMet = [&](OdDbObjectId part, const ViewPrism& region) {
    return hit(open<OdDbEntity>(part).get(), view_, region, true, met);
  };
  ViewPrism edge = window_;
  edge.isFence = true, edge.polygon.push_back(window_.polygon[0]);
  if (isMet(id, edge) || !isMet(id, window_)) return;
  // In the middle of the window it would show what lies beside it.
  const OdGeVector2d toMiddle = OdGePoint2d::kOrigin - window_.seen(met.point).convert2d();
  for (const Written& one : texts)
    if (!isInWindow(one, toMiddle) && !isMet(one.letters, window_)) texts_.insert(one.text);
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

}  // namespace

OdString textsOutsideWindow(const OdDbObjectIdArray& picked) {
  TextsOutside texts;
  for (OdDbObjectId id : picked) texts.lookAt(id);
  return texts.list();
}
