#include "blocks/exploded_contents.h"

#include "annotation/annotative.h"
#include "annotation/brought_styles.h"
#include "annotation/dimension.h"
#include "annotation/dimension_association.h"
#include "annotation/dimension_breaks.h"
#include "annotation/dimension_overrides.h"
#include "annotation/leader.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/id_set.h"
#include "entities/vertex.h"

// The vertices of an old polyline are objects, which a path may name behind it.
static void leadToVertex(OdDbObjectId& vertex, OdDbObjectId polyline, OdDbObjectId copy) {
  const auto from = open<OdDbEntity>(polyline), to = open<OdDbEntity>(copy);
  if (!from || !to) return;
  const OdDbObjectIdArray now = vertexIdsOf(*to);
  const int at = vertexIdsOf(*from).find(vertex);
  if (at >= 0 && at < now.length()) vertex = now[size_t(at)];
}

// The path to the object loses the reference. False: it doesn't lead through it, or to something that has no copy.
static bool leadOut(OdDbFullSubentPath& path, OdDbObjectId reference, const ExplodedContents& copies) {
  OdDbObjectIdArray& ids = path.objectIds;
  const int at = ids.find(reference);
  if (at < 0 || at + 1 >= ids.length()) return false;
  const auto copy = copies.find(ids[size_t(at) + 1]);
  if (copy == copies.end()) return false;
  if (at + 2 < ids.length()) leadToVertex(ids.last(), copy->first, copy->second);
  ids[size_t(at) + 1] = copy->second;
  ids.removeAt(size_t(at));
  return true;
}

static void attach(OdDbObjectId follower, const OdDbObjectIdArray& objects) {
  for (OdDbObjectId id : objects) {
    auto object = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (object && !object->hasPersistentReactor(follower)) object->addPersistentReactor(follower);
  }
}

static void leadOut(OdDbDimAssoc& association, OdDbObjectId reference, const ExplodedContents& copies) {
  for (int i = 0; i < 4; ++i) {
    if (!association.pointRef(i)) continue;
    OdDbOsnapPointRef point = *association.pointRef(i);
    OdDbFullSubentPath path = point.getIdPath(), crossed = point.getIntIdPath();
    const bool isPathNew = leadOut(path, reference, copies), isCrossedNew = leadOut(crossed, reference, copies);
    if (!isPathNew && !isCrossedNew) continue;
    if (isPathNew) point.setIdPath(path), attach(association.objectId(), path.objectIds);
    if (isCrossedNew) point.setIntIdPath(crossed), attach(association.objectId(), crossed.objectIds);
    association.setPointRef(i, &point);
  }
}

static bool leadIn(OdDbFullSubentPath& path, OdDbObjectId reference, const ExplodedContents& copies) {
  OdDbObjectIdArray& ids = path.objectIds;
  const auto at = std::ranges::find_if(ids, [&](OdDbObjectId id) { return copies.contains(id); });
  if (at == ids.end()) return false;
  const auto [source, copy] = *copies.find(*at);
  const size_t place = size_t(at - ids.begin());
  if (place + 1 < ids.size()) leadToVertex(ids.last(), source, copy);
  ids[place] = copy;
  ids.insertAt(place, reference);
  return true;
}

static void leadIn(OdDbDimAssoc& association, OdDbObjectId reference, const ExplodedContents& copies) {
  if (copies.contains(association.dimObjId())) return;
  const OdGeMatrix3d toWorld = open<OdDbBlockReference>(reference)->blockTransform();
  const bool isTurned = !toWorld.isEqualTo(OdGeMatrix3d::translation(toWorld.translation()));
  // An angle on a circle would be another one in the block.
  const auto isAngle = [&](int i) {
    const OdDbOsnapPointRef* point = association.pointRef(i);
    return point && (point->osnapType() == OdDbOsnapPointRef::kQuad || point->osnapType() == OdDbOsnapPointRef::kNear);
  };
  if (isTurned && (isAngle(0) || isAngle(1) || isAngle(2) || isAngle(3))) return;
  for (int i = 0; i < 4; ++i) {
    if (!association.pointRef(i)) continue;
    OdDbOsnapPointRef point = *association.pointRef(i);
    OdDbFullSubentPath path = point.getIdPath(), crossed = point.getIntIdPath();
    const bool isPathNew = leadIn(path, reference, copies), isCrossedNew = leadIn(crossed, reference, copies);
    if (isPathNew) point.setIdPath(path), attach(association.objectId(), path.objectIds);
    if (isCrossedNew) point.setIntIdPath(crossed), attach(association.objectId(), crossed.objectIds);
    if (isPathNew || isCrossedNew) association.setPointRef(i, &point);
  }
}

static void leadOut(OdDbBreakData& breaks, OdDbObjectId reference, const ExplodedContents& copies) {
  for (size_t i = 0; i < breaks.getBreakPointRefs().size(); ++i) {
    OdDbBreakPointRef crossing = breaks.getBreakPointRefs()[i];
    OdDbFullSubentPath path = crossing.breakPointId();
    if (!leadOut(path, reference, copies)) continue;
    crossing.setBreakPointId(path), attach(breaks.objectId(), path.objectIds);
    breaks.setBreakPointRef(i, crossing);
  }
}

// The unit that the reference was converted from, as far as its scale tells: what is left of that is closest to 1. None
// for a reference that was put in without regard to units.
static OdDb::UnitsValue unitBefore(const OdDbBlockReference& reference, const OdDbDatabase& drawing) {
  const auto block = open<OdDbBlockTableRecord>(reference.blockTableRecord());
  if (!block || getObjectIdAnnotative(block->objectId())) return OdDb::kUnitsUndefined;
  const double scale = std::abs(reference.scaleFactors().sx);
  return std::ranges::min(std::initializer_list<OdDb::UnitsValue>{OdDb::kUnitsUndefined, block->blockInsertUnits(),
                                                                  unitOfFormerDrawing(*block)},
                          {}, [&](OdDb::UnitsValue unit) {
                            return std::abs(std::log(scale / oddbGetUnitsConversion(unit, drawing.insunits())));
                          });
}

// Those that are as large as their style says stay so.
static bool hasOwnSize(const OdDbEntity& entity) {
  DimensionOverrides own;
  own.takenFrom(entity.xData(L"ACAD"), entity.database());
  const auto scale = own.values.find(Dim::DIMSCALE);
  return resizesAsWhole(entity) || (scale != own.values.end() && !(scale->second == DimensionValue(0.0)));
}

static void convertSizes(const OdDbBlockReference& reference, const ExplodedContents& copies) {
  if (copies.empty()) return;
  const OdDbDatabase& drawing = *copies.begin()->second.database();
  const OdDb::UnitsValue before = unitBefore(reference, drawing);
  const double unit = oddbGetUnitsConversion(before, drawing.insunits());
  if (unit == 1) return;
  const bool arePlainBeside = std::ranges::any_of(copies, [](const auto& copy) {
    const auto source = open<OdDbEntity>(copy.first);
    return source && isPlainNumber(*source);
  });
  const BroughtNumbers numbers{before, unit, arePlainBeside};
  bool isGuessed = false;
  for (const auto& [source, id] : copies) {
    const auto copy = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (copy) isGuessed |= convertOwnNumbers(*copy, numbers);
    if (!dynamic_cast<DimensionSettings*>(copy.get()) || getObjectAnnotative(copy.get())) continue;
    if (!hasOwnSize(*copy)) {
      convertOwnLengths(*copy, unit);
      continue;
    }
    copy->resizeAnnotation(unit);
    auto* leader = castTo<OdDbLeader>(copy.get());
    if (!leader) continue;
    // The way to its text, with a gap that was converted, too.
    const auto converted = cloneOf(*open<OdDbLeader>(source));
    const OdGeVector3d offset = converted->annotationOffset() * unit;
    converted->transformBy(OdGeMatrix3d::scaling(unit));
    converted->resizeAnnotation(unit), converted->setAnnotationOffset(offset);
    converted->transformBy(reference.blockTransform() * OdGeMatrix3d::scaling(1 / unit));
    leader->setAnnotationOffset(converted->annotationOffset());
  }
  if (isGuessed) tellGuessedUnits();
}

static void convertInto(const OdDbBlockReference& reference, const OdDbObjectIdArray& copies) {
  const OdDbDatabase& drawing = *reference.database();
  const double unit = oddbGetUnitsConversion(unitBefore(reference, drawing), drawing.insunits());
  if (unit == 1) return;
  for (OdDbObjectId id : copies) {
    const auto copy = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!dynamic_cast<DimensionSettings*>(copy.get()) || getObjectAnnotative(copy.get())) continue;
    copy->resizeAnnotation(1 / unit);
    if (auto* dimension = castTo<OdDbDimension>(copy.get())) dimension->setDimlfac(dimension->dimlfac() * unit);
  }
}

[[maybe_unused]] static const bool isInstalled = [] {
  convertExplodedSizes = convertSizes;
  convertSizesInto = convertInto;
  leadToExplodedContents = [](OdDbObjectId reference, const ExplodedContents& copies) {
    const OdDbObjectIdArray followers = open<OdDbObject>(reference)->persistentReactors();
    for (OdDbObjectId id : followers) {
      if (auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite)) leadOut(*association, reference, copies);
      if (auto breaks = open<OdDbBreakData>(id, OdDb::kForWrite)) leadOut(*breaks, reference, copies);
    }
  };
  leadIntoReference = [](OdDbObjectId reference, const ExplodedContents& copies) {
    IdSet followers;
    for (const auto& [source, copy] : copies)
      if (const auto object = open<OdDbObject>(source))
        for (OdDbObjectId id : OdDbDimAssoc::followersOf(*object)) followers.add(id);
    for (OdDbObjectId id : followers.all())
      if (auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite)) leadIn(*association, reference, copies);
  };
  return true;
}();
