#include "modify/rotated_viewports.h"

#include "app/command_services.h"
#include "core/variables.h"
#include "editor/selection.h"
#include "entities/polyline2d.h"
#include "entities/viewport.h"

namespace {

OdDbObjectId outlineOf(const OdDbViewport& viewport) {
  const OdGePoint3d c = viewport.centerPoint();
  const double w = viewport.width() / 2, h = viewport.height() / 2;
  const OdGePoint3dArray corners{
      {c.x - w, c.y - h, 0}, {c.x + w, c.y - h, 0}, {c.x + w, c.y + h, 0}, {c.x - w, c.y + h, 0}};
  auto outline = std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, corners, 0, true);
  outline->setPropertiesFrom(&viewport);
  return appendEntityToCurrentSpace(std::move(outline));
}

void makeRectangular(OdDbObjectId viewportId, OdDbObjectId outline) {
  if (auto viewport = open<OdDbViewport>(viewportId, OdDb::kForWrite)) {
    viewport->setNonRectClipOff();
    viewport->setNonRectClipEntityId({});
  }
  if (auto entity = open<OdDbEntity>(outline, OdDb::kForWrite)) entity->erase();
}

// Multiples of 90°.
bool isQuarterTurn(double angle) {
  const double quarters = angle / OdaPI2;
  return std::abs(quarters - std::round(quarters)) * OdaPI2 < 1e-11;
}

void exchangeSides(OdDbViewport& viewport) {
  const double width = viewport.width(), scale = viewport.customScale();
  viewport.setWidth(viewport.height());
  viewport.setHeight(width);
  viewport.setCustomScale(scale);
}

}  // namespace

RotatedViewports::RotatedViewports(RxSelectSet& selection) {
  for (OdDbObjectId id : selection.ids()) {
    auto viewport = open<OdDbViewport>(id, OdDb::kForWrite);
    if (!viewport || viewport->isNonRectClipOn()) continue;
    const OdDbObjectId outline = outlineOf(*viewport);
    if (outline.isNull()) continue;
    viewport->setNonRectClipEntityId(outline);
    viewport->setNonRectClipOn();
    selection.add(outline);
    outlines_[id] = outline;
  }
  selected_ = selection.ids();
}

void twistViewports(const OdDbObjectIdArray& ids, double angle) {
  if (!shortVariable(L"VPROTATEASSOC")) return;
  for (OdDbObjectId id : ids) {
    auto viewport = open<OdDbViewport>(id, OdDb::kForWrite);
    if (!viewport) continue;
    // Rotate the view about the model point at the centre of the viewport.
    const OdGePoint3d middle = viewport->centerPoint(), shown = viewport->modelToPaper().inverse() * middle;
    viewport->setTwistAngle(viewport->twistAngle() + angle);
    const OdGeVector3d away = viewport->modelToPaper() * shown - middle;
    viewport->setViewCenter(viewport->viewCenter() + away.convert2d() / viewport->customScale());
  }
}

void RotatedViewports::turned(const OdDbObjectIdArray& ids, double angle) {
  twistViewports(ids, angle);
  for (size_t i = 0; i < ids.size(); ++i) {
    auto viewport = open<OdDbViewport>(ids[i], OdDb::kForWrite);
    if (!viewport) continue;
    const bool ownOutline = i < selected_.size() && outlines_.count(selected_[i]);
    if (ownOutline && isQuarterTurn(angle)) {
      if (!isQuarterTurn(angle / 2)) exchangeSides(*viewport);
      makeRectangular(ids[i], viewport->nonRectClipEntityId());
    }
  }
  turned_ = turned_ || ids == selected_;
}

RotatedViewports::~RotatedViewports() {
  if (turned_) return;
  for (auto [viewport, outline] : outlines_) makeRectangular(viewport, outline);
}
