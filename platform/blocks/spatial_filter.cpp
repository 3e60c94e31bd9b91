#include "blocks/spatial_filter.h"

#include "blocks/block_reference.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "entities/plane_image.h"
#include "geometry/linear2d.h"
#include "geometry/polygon.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbSpatialFilter, OdDbObject, L"SPATIAL_FILTER")

OdResult OdDbSpatialFilter::setDefinition(const Definition& definition, bool enabled) {
  if (definition.points.size() < 2) return eInvalidInput;
  assertWriteEnabled();
  definition_ = definition;
  enabled_ = enabled;
  return eOk;
}

void OdDbSpatialFilter::setFilterInverted(bool inverted) {
  assertWriteEnabled();
  inverted_ = inverted;
}

OdGiClipBoundary OdDbSpatialFilter::boundaryInBlock() const {
  OdGiClipBoundary clip;
  clip.points = definition_.points;
  clip.toClipSpace = definition_.worldToClip * definition_.worldToBlock.inverse();
  clip.inverted = inverted_;
  clip.front = definition_.front;
  clip.back = definition_.back;
  return clip;
}

OdDbObjectId spatialFilterOf(const OdDbObject& reference) {
  auto extension = open<OdDbDictionary>(reference.extensionDictionary());
  auto filters = open<OdDbDictionary>(extension ? extension->getAt(L"ACAD_FILTER") : OdDbObjectId());
  return filters ? filters->getAt(L"SPATIAL") : OdDbObjectId();
}

void setSpatialFilter(OdDbObject& reference, std::unique_ptr<OdDbSpatialFilter> filter) {
  reference.createExtensionDictionary();
  const auto extension = open<OdDbDictionary>(reference.extensionDictionary(), OdDb::kForWrite);
  const auto filters = extension->setAt(L"ACAD_FILTER", std::make_unique<OdDbDictionary>());
  filters->setTreatElementsAsHard(true);
  filters->setAt(L"SPATIAL", std::move(filter));
}

// Matrices are stored as their first three rows.
static void write(OdDbDxfFiler& filer, const OdGeMatrix3d& matrix) {
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) filer.wrDouble(40, matrix[row][column]);
  }
}

OdResult OdDbSpatialFilter::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbFilter");
  filer.wrSubclassMarker(L"AcDbSpatialFilter");
  const bool isForOthers = filer.filerType() == OdDb::kDxfFileFiler && inverted_;
  const OdGePoint2dArray around = isForOthers ? outlineForOthers() : OdGePoint2dArray();
  const OdGePoint2dArray& points = around.isEmpty() ? definition_.points : around;
  filer.wrInt16(70, int16_t(points.size()));
  for (const OdGePoint2d& point : points) filer.wrPoint2d(10, point);
  filer.wrVector3d(210, definition_.normal);
  filer.wrPoint3d(11, definition_.origin);
  filer.wrInt16(71, enabled_);
  filer.wrInt16(72, definition_.front.has_value());
  if (definition_.front) filer.wrDouble(40, *definition_.front);
  filer.wrInt16(73, definition_.back.has_value());
  if (definition_.back) filer.wrDouble(41, *definition_.back);
  write(filer, definition_.worldToBlock);
  write(filer, definition_.worldToClip);
  filer.wrBool(290, inverted_ && around.isEmpty(), false);
  return eOk;
}

OdResult OdDbSpatialFilter::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  filer.atSubclassData(L"AcDbFilter");
  if (!filer.atSubclassData(L"AcDbSpatialFilter")) return eBadDxfSequence;
  Definition read;
  OdGeDoubleArray entries;
  bool frontFollows = false;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        read.points.append(filer.rdPoint2d());
        break;
      case 210:
        unitNormal(filer.rdVector3d(), read.normal);
        break;
      case 11:
        read.origin = filer.rdPoint3d();
        break;
      case 71:
        enabled_ = filer.rdBool();
        break;
      case 72:
        frontFollows = filer.rdBool();
        break;
      case 41:
        read.back = filer.rdDouble();
        break;
      case 40:
        if (std::exchange(frontFollows, false)) {
          read.front = filer.rdDouble();
        } else {
          entries.append(filer.rdDouble());
        }
        break;
      case 290:
        inverted_ = filer.rdBool();
        break;
    }
  }
  if (read.points.size() < 2 || entries.size() != 24) return eInvalidInput;
  for (int i = 0; i < 12; ++i) {
    read.worldToBlock[i / 4][i % 4] = entries[i];
    read.worldToClip[i / 4][i % 4] = entries[i + 12];
  }
  definition_ = std::move(read);
  return eOk;
}

static OdGePoint2dArray outlineOf(const OdGiClipBoundary& clip) {
  const OdGePoint2dArray& points = clip.points;
  if (points.size() != 2) return points;
  return {points[0], {points[1].x, points[0].y}, points[1], {points[0].x, points[1].y}};
}

bool isBeyond(const OdGiClipBoundary& clip, const OdDbEntity& part) {
  OdGeExtents3d box;
  if (part.getGeomExtents(box) != eOk) return false;
  box.transformBy(clip.toClipSpace);
  const OdGePoint2d low = box.minPoint.convert2d(), high = box.maxPoint.convert2d();
  const OdGePoint2dArray frame{low, {high.x, low.y}, high, {low.x, high.y}}, outline = outlineOf(clip);
  if (isInside(frame, outline[0])) return false;
  for (size_t i = 0; i < outline.size(); ++i)
    for (size_t j = 0; j < frame.size(); ++j) {
      const OdGeLineSeg2d edge(outline[i], outline[(i + 1) % outline.size()]), side(frame[j], frame[(j + 1) % 4]);
      if (OdGePoint2d crossing; edge.intersectWith(side, crossing)) return false;
    }
  return isInside(outline, low) == clip.inverted;
}

void removeClippedAway(const OdDbBlockReference& reference, OdGePoint3dArray& points, size_t from) {
  OdGiClipBoundary clip;
  if (!reference.clipBoundary(clip)) return;
  const OdGePoint2dArray outline = outlineOf(clip);
  const OdGeMatrix3d toClip = clip.toClipSpace * reference.blockTransform().inverse();
  const auto isHidden = [&](const OdGePoint3d& point) {
    const OdGePoint2d there = (toClip * point).convert2d();
    if (isInside(outline, there) != clip.inverted) return false;
    for (size_t i = 0, before = outline.size() - 1; i < outline.size(); before = i++)
      if (OdGeLineSeg2d(outline[before], outline[i]).isOn(there, toleranceAt(point))) return false;
    return true;
  };
  points.erase(std::remove_if(points.begin() + ptrdiff_t(from), points.end(), isHidden), points.end());
}
