// DXF has no flag for inverted clips. For other programs, an outline around the hole with a narrow slit is stored. The
// actual boundary is in an xrecord of the clip's extension dictionary, with a copy of that outline.
#include "blocks/block_reference.h"
#include "blocks/spatial_filter.h"
#include "core/at_start.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/drawing_writer.h"
#include "database/objects_of_class.h"
#include "entities/spatial_index.h"

namespace {

constexpr wchar_t recordKey[] = L"ACAD_XREC_ROUNDTRIP";
constexpr wchar_t trueOutline[] = L"ACAD_INVERTEDCLIP_ROUNDTRIP";
constexpr wchar_t copyOfOutline[] = L"ACAD_INVERTEDCLIP_ROUNDTRIP_COMPARE";

struct Outlines {
  OdGePoint2dArray inner, around;
};

Outlines storedOutlines(const OdDbObject& filter) {
  Outlines stored;
  const auto extension = open<OdDbDictionary>(filter.extensionDictionary());
  const auto record = open<OdDbXrecord>(extension ? extension->getAt(recordKey) : OdDbObjectId());
  if (!record) return stored;
  OdGePoint2dArray* list = nullptr;
  for (const OdResBuf& item : record->rbChain()) {
    if (item.type == 102)
      list = item.text() == trueOutline ? &stored.inner : item.text() == copyOfOutline ? &stored.around : nullptr;
    if (item.type == 10 && list) list->append(item.point().convert2d());
  }
  return stored;
}

bool isSame(const OdGePoint2dArray& a, const OdGePoint2dArray& b) {
  constexpr double slack = 1e-6;
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(),
                                            [](OdGePoint2d p, OdGePoint2d q) { return (p - q).length() < slack; });
}

double area(const OdGePoint2dArray& points) {
  double twice = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    const OdGePoint2d a = points[i], b = points[(i + 1) % points.size()];
    twice += a.x * b.y - b.x * a.y;
  }
  return twice / 2;
}

// Clockwise, and all four corners for a rectangle.
OdGePoint2dArray wholeOutline(OdGePoint2dArray points) {
  if (points.size() == 2) {
    const OdGePoint2d a = points[0], b = points[1];
    points = {a, {b.x, a.y}, b, {a.x, b.y}};
  }
  if (area(points) > 0) std::reverse(points.begin(), points.end());
  return points;
}

OdGePoint2dArray outlineAround(const OdGePoint2dArray& inner, OdGePoint2d low, OdGePoint2d high) {
  constexpr double slit = 0.00004;
  const size_t count = inner.size();
  size_t right = 0;  // from this point to the right, no other part of the outline is in the way
  for (size_t i = 1; i < count; ++i) {
    const OdGePoint2d p = inner[i], q = inner[right];
    if (p.x > q.x || (p.x == q.x && p.y > q.y)) right = i;
  }
  const OdGePoint2d corner = inner[right];
  OdGePoint2dArray points = {inner[(right + count - 1) % count],
                             corner,
                             {high.x, corner.y},
                             high,
                             {low.x, high.y},
                             low,
                             {high.x, low.y},
                             {high.x, corner.y - slit},
                             {corner.x, corner.y - slit}};
  for (size_t i = 1; i + 1 < count; ++i) points.append(inner[(right + i) % count]);
  return points;
}

// Extents of the clip and the reference's contents in the plane of the clip.
void findFrame(const OdDbSpatialFilter& filter, const OdGePoint2dArray& inner, OdGePoint2d& low, OdGePoint2d& high) {
  low = high = inner[0];
  const auto take = [&](OdGePoint2d p) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  };
  for (OdGePoint2d p : inner) take(p);
  OdDbObjectId owner = filter.ownerId();  // a dictionary within the reference's extension dictionary
  for (int i = 0; i < 2; ++i) {
    const auto dictionary = open<OdDbDictionary>(owner);
    owner = dictionary ? dictionary->ownerId() : OdDbObjectId();
  }
  const auto reference = open<OdDbBlockReference>(owner);
  const auto block = open<OdDbBlockTableRecord>(reference ? reference->blockTableRecord() : OdDbObjectId());
  const OdGeExtents3d box = block ? extentsOf(block->objectId()) : OdGeExtents3d();
  const OdGeMatrix3d toClip = filter.definition().worldToClip * filter.definition().worldToBlock.inverse();
  if (box.minPoint.x <= box.maxPoint.x) {
    for (double x : {box.minPoint.x, box.maxPoint.x}) {
      for (double y : {box.minPoint.y, box.maxPoint.y}) take((toClip * OdGePoint3d(x, y, box.minPoint.z)).convert2d());
    }
  }
  constexpr double margin = 0.05;
  const OdGeVector2d more = (high - low) * margin;
  low = low - more;
  high = high + more;
}

void recognize(OdDbDatabase* drawing) {
  for (OdDbObjectId id : objectsOfClass(*drawing, OdDbSpatialFilter::desc())) {
    auto filter = open<OdDbSpatialFilter>(id, OdDb::kForWrite);
    Outlines stored = storedOutlines(*filter);
    if (filter->isInverted() || stored.inner.size() < 2 || !isSame(stored.around, filter->definition().points))
      continue;
    OdDbSpatialFilter::Definition definition = filter->definition();
    definition.points = std::move(stored.inner);
    filter->setDefinition(definition, filter->isEnabled());
    filter->setFilterInverted(true);
  }
}

void storeOutlines(OdDbDatabase& drawing, OdDb::DwgVersion, bool) {
  OdDbObjectIdArray filters = objectsOfClass(drawing, OdDbSpatialFilter::desc());
  std::ranges::sort(filters, {}, &OdDbObjectId::handle);  // gives new xrecords their handles in a reproducible order
  for (OdDbObjectId id : filters) {
    auto filter = open<OdDbSpatialFilter>(id, OdDb::kForWrite);
    const bool isKnown = !storedOutlines(*filter).inner.isEmpty();
    if (!filter->isInverted() && !isKnown) continue;
    filter->createExtensionDictionary();
    const auto extension = open<OdDbDictionary>(filter->extensionDictionary(), OdDb::kForWrite);
    if (!filter->isInverted()) {
      extension->eraseAt(recordKey);
      continue;
    }
    const OdGePoint2dArray inner = wholeOutline(filter->definition().points);
    OdGePoint2d low, high;
    findFrame(*filter, inner, low, high);
    OdResBufList data = {{102, trueOutline}};
    for (OdGePoint2d p : filter->definition().points) data.push_back({10, OdGePoint3d(p, 0)});
    data.push_back({102, copyOfOutline});
    for (OdGePoint2d p : outlineAround(inner, low, high)) data.push_back({10, OdGePoint3d(p, 0)});
    extension->setAt(recordKey, std::make_unique<OdDbXrecord>())->setFromRbChain(std::move(data));
  }
}

const AtStart registered([] {
  addDefaultContents(recognize);
  exportPreparations().push_back(storeOutlines);
});

}  // namespace

OdGePoint2dArray OdDbSpatialFilter::outlineForOthers() const { return storedOutlines(*this).around; }
