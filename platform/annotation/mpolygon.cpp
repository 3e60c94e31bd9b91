/*
 * Draws, explodes and stores a hatch together with its boundary as closed polylines. The fill can
 * have a colour of its own, while the boundary keeps that of the entity. Each use builds the
 * polylines afresh from the loops of the hatch, so there is no second copy to keep up to date.
 */
#include "annotation/mpolygon.h"

#include "database/filer.h"
#include "entities/match_properties.h"
#include "entities/polyline.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbMPolygon, OdDbHatch, L"MPOLYGON", L"AcMPolygonObj15", 1025)

std::vector<std::unique_ptr<OdDbPolyline>> OdDbMPolygon::outline() const {
  std::vector<std::unique_ptr<OdDbPolyline>> outline;
  for (int i = 0; i < numLoops(); ++i) {
    int type;
    OdGePoint2dArray points;
    OdGeDoubleArray bulges;
    if (getLoopAt(i, type, points, bulges) != eOk) continue;
    auto& loop = outline.emplace_back(std::make_unique<OdDbPolyline>());
    // The last point is left out because setClosed() supplies the closing segment: 5 points give 4
    // vertices, and the bulge of the fourth belongs to that segment.
    for (int at = 0; at + 1 < points.length(); ++at) loop->addVertexAt(at, points[at], bulges[at]);
    loop->setClosed(true);
    loop->setNormal(normal());
    loop->setElevation(elevation());
  }
  return outline;
}

void OdDbMPolygon::matchProperties(const OdDbEntity& source, uint32_t flags) {
  const auto* hatch = OdDbHatch::cast(&source);
  // A gradient could not be stored, so the hatch part of the match is dropped, both for the base
  // class and for the block below.
  if (hatch && hatch->hatchObjectType() == kGradientObject) flags &= ~uint32_t(OdDbMatchProperties::kHatch);
  OdDbHatch::matchProperties(source, flags);
  if (hatch && flags & OdDbMatchProperties::kHatch) {
    // The source may have another style, which the file would lose. The fill is then computed
    // again for this one.
    setHatchStyle(kNormal);
    evaluateHatch();
  }
}

OdResult OdDbMPolygon::subExplode(OdDbEntityArray& pieces) const {
  auto fill = std::make_unique<OdDbHatch>(*this);
  if (!fill_.isByLayer()) fill->setColor(fill_);
  pieces.append(std::move(fill));
  for (auto& loop : outline()) {
    loop->setPropertiesFrom(this);
    pieces.append(std::move(loop));
  }
  return eOk;
}

bool OdDbMPolygon::subWorldDraw(OdGiWorldDraw* draw) const {
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  const OdCmEntityColor own = traits.trueColor();
  if (!fill_.isByLayer()) traits.setTrueColor(fill_);
  OdDbHatch::subWorldDraw(draw);
  // The outline must not take the fill colour, so the entity's colour returns before it is drawn.
  traits.setTrueColor(own);
  for (const auto& loop : outline()) draw->geometry().pline(loop->shape());
  return true;
}

OdResult OdDbMPolygon::dxfOutFields(OdDbDxfFiler& filer) const {
  // Calls the method of the entity and not that of the hatch, as the groups below form a complete
  // record of their own.
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(storedClass());
  filer.wrInt16(70, 1);
  filer.wrPoint3d(10, {0, 0, elevation()});
  filer.wrVector3d(210, normal());
  filer.wrString(2, patternName());
  filer.wrInt16(71, isSolidFill());
  const auto loops = outline();
  filer.wrInt32(91, int(loops.size()));
  for (const auto& loop : loops) {
    const bool hasBulges = loop->hasBulges();
    filer.wrInt32(92, kExternal | kPolyline);
    filer.wrInt16(73, 1);
    filer.wrInt16(72, hasBulges);
    filer.wrInt32(93, loop->numVerts());
    for (int i = 0; i < loop->numVerts(); ++i) {
      OdGePoint2d point;
      double bulge = 0;
      loop->getPointAt(i, point);
      loop->getBulgeAt(i, bulge);
      filer.wrPoint2d(10, point);
      if (hasBulges) filer.wrDouble(42, bulge);
    }
  }
  filer.wrInt16(76, patternType());
  if (!isSolidFill()) writePattern(filer);
  filer.wrColor(fill_, 63);
  filer.wrPoint2d(11, offset_);
  filer.wrInt32(99, 0);
  return eOk;
}

bool OdDbMPolygon::readOwn(OdDbDxfFiler& filer, int group) {
  switch (group) {
    case 70:
      // The value is written as a constant and nothing depends on it, so the group counts as
      // handled without being read.
      return true;
    case 71:
      setSolid(filer.rdBool());
      return true;
    case 63:
    case 421:
    case 431:
      filer.rdColor(fill_);
      return true;
    case 11:
      offset_ = filer.rdPoint2d();
      return true;
    default:
      return false;
  }
}
