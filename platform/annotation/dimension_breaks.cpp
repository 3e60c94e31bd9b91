#include "annotation/dimension_breaks.h"

#include <set>

#include "annotation/dimension.h"
#include "annotation/multileader.h"
#include "annotation/text_boxes.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/layer_visibility.h"
#include "blocks/spatial_filter.h"
#include "core/scoped_value.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "entities/curve_geometry.h"
#include "entities/intersect.h"
#include "entities/line.h"
#include "entities/snap_region.h"
#include "geometry/curve3d.h"
#include "geometry/tolerances.h"

ODRX_DEFINE(OdDbBreakData, OdDbObject, L"BREAKDATA")

OdResult OdDbBreakPointRef::setBreakPointId(const OdDbFullSubentPath& path) {
  if (path.objectIds.isEmpty()) return eInvalidInput;
  path_ = path;
  return eOk;
}

OdResult OdDbBreakData::addBreakPointRef(const OdDbBreakPointRef& reference) {
  assertWriteEnabled();
  references_.push_back(reference);
  return eOk;
}

void OdDbBreakData::setBreakPointRef(size_t index, const OdDbBreakPointRef& reference) {
  assertWriteEnabled();
  references_.at(index) = reference;
}

// Set while only breaks are updated. Objects that are crossed by this dimension ignore its gaps, so
// they needn't be updated.
static bool onlyGapsChange = false;

void OdDbBreakData::modified(const OdDbObject* notifier) {
  OdDbObject::modified(notifier);
  if (notifier->objectId() != broken_ && !onlyGapsChange) followUpLater(objectId());
}
void OdDbBreakData::erased(const OdDbObject* notifier, bool erasing) {
  OdDbObject::erased(notifier, erasing);
  if (notifier->objectId() != broken_) followUpLater(objectId());
}

void OdDbBreakData::followUp() {
  BoundContents bound;
  for (size_t i = 0; i < references_.size(); ++i) {
    OdDbBreakPointRef reference = references_[i];
    if (!reference.followBinding(bound)) continue;
    setBreakPointRef(i, reference);
    if (const auto own =
            open<OdDbObject>(reference.breakPointId().objectIds.last(), OdDb::kForWrite, kOpenOnLockedLayer))
      own->addPersistentReactor(objectId());
  }
  if (auto dimension = open<OdDbDimension>(broken_, OdDb::kForWrite, kOpenOnLockedLayer)) {
    const ScopedValue gaps(onlyGapsChange, !dimension->awaitsStyle());
    dimension->recomputeDimBlock(true);
    return dimension.close();
  }
  if (auto leader = open<OdDbMLeader>(broken_, OdDb::kForWrite, kOpenOnLockedLayer)) leader->recomputeBreakPoints();
}

// ---- Cutting the lines ----

namespace {

struct Gap {
  double from, to;  // distances along the line
};

// The parts of a line that remain between the gaps.
void cut(const OdDbCurve& line, std::vector<Gap> gaps, OdDbEntityArray& pieces) {
  std::ranges::sort(gaps, {}, &Gap::from);
  OdGePoint3d start;
  line.getStartPoint(start);
  const double length = lengthOf(line), slack = pointToleranceAt(start);
  double at = 0;
  gaps.push_back({length, length});
  for (const Gap& gap : gaps) {
    const double to = std::min(gap.from, length);
    if (to - at > slack) {
      OdGeDoubleArray params(2);
      line.getParamAtDist(at, params[0]);
      line.getParamAtDist(to, params[1]);
      OdDbCurveArray parts;
      const bool isWhole = at <= slack && to >= length - slack;
      if (isWhole || line.getSplitCurves(params, parts) != eOk || parts.isEmpty()) {
        pieces.append(cloneOf(static_cast<const OdDbEntity&>(line)));
      } else {
        auto& piece = parts[at > slack && parts.size() > 1 ? 1 : 0];
        piece->setPropertiesFrom(&line);
        pieces.append(std::move(piece));
      }
    }
    at = std::max(at, gap.to);
  }
}

bool distanceAt(const OdDbCurve& line, const OdGePoint3d& point, double& distance) {
  OdGePoint3d closest;
  return line.getClosestPointTo(point, closest) == eOk && line.getDistAtPoint(closest, distance) == eOk;
}

// Adds a gap where the line is inside the box around a text.
void addGapAtText(const OdDbCurve& line, const OdGePoint3dArray& corners, std::vector<Gap>& gaps) {
  const OdGeVector3d normal = (corners[1] - corners[0]).crossProduct(corners[2] - corners[1]);
  const auto isInside = [&](const OdGePoint3d& point) {
    if (std::abs((point - corners[0]).dotProduct(normal)) > pointToleranceAt(point) * normal.length()) return false;
    for (size_t i = 0; i < corners.size(); ++i) {
      const OdGeVector3d side = corners[(i + 1) % corners.size()] - corners[i];
      if (side.crossProduct(point - corners[i]).dotProduct(normal) < 0) return false;
    }
    return true;
  };
  OdGePoint3dArray points;
  for (size_t i = 0; i < corners.size(); ++i) {
    const OdDbLine side(corners[i], corners[(i + 1) % corners.size()]);
    line.intersectWith(&side, OdDb::kOnBothOperands, points);
  }
  for (const bool atStart : {true, false}) {
    OdGePoint3d end;
    if (!(atStart ? line.getStartPoint(end) : line.getEndPoint(end)) && isInside(end)) points.append(end);
  }
  Gap gap{lengthOf(line), 0};
  for (const OdGePoint3d& point : points) {
    double distance = 0;
    if (distanceAt(line, point, distance)) gap = {std::min(gap.from, distance), std::max(gap.to, distance)};
  }
  if (gap.to - gap.from > pointToleranceAt(corners[0])) gaps.push_back(gap);
}

OdArray<std::unique_ptr<OdGeCurve3d>> boundariesOf(const OdDbEntity& entity) {
  OdArray<std::unique_ptr<OdGeCurve3d>> curves;
  entity.addBoundaries(curves, false);
  return curves;
}

// A crossing object: the boxes around its texts, including those in blocks, and its curves for intersections.
struct Crossing {
  explicit Crossing(const OdDbEntity& crossing) : entity(crossing) { add(entity); }
  const OdDbEntity& entity;
  std::vector<OdGePoint3dArray> texts;
  // Calculated once for all lines, since a dimension has to be drawn for it.
  OdArray<std::unique_ptr<OdGeCurve3d>> curves;

  // Arrowheads keep their lines where they touch another object.
  void addGaps(const OdDbCurve& line, double width, const OdGePoint3dArray& tips, std::vector<Gap>& gaps) const {
    for (const OdGePoint3dArray& corners : texts) addGapAtText(line, corners, gaps);
    OdGePoint3dArray points;
    addMeetings(boundariesOf(line), curves, nullptr, points);
    if (const auto* reference = castTo<OdDbBlockReference>(&entity)) removeClippedAway(*reference, points);
    for (const OdGePoint3d& point : points) {
      const bool isAtTip = std::ranges::any_of(tips, [&](const OdGePoint3d& tip) { return isSamePlace(tip, point); });
      if (double at = 0; !isAtTip && distanceAt(line, point, at)) gaps.push_back({at - width / 2, at + width / 2});
    }
  }

 private:
  void add(const OdDbEntity& part) {
    OdDbEntityArray pieces;
    if (dynamic_cast<const BreakableLook*>(&part) && !part.explode(pieces)) {
      for (const auto& piece : pieces) add(*piece);
      return;
    }
    const size_t before = texts.size();
    addTexts(part);
    if (texts.size() > before && !castTo<OdDbBlockReference>(&part)) return;
    for (auto& curve : boundariesOf(part)) curves.append(std::move(curve));
  }
  void addTexts(const OdDbEntity& part) {
    const auto* reference = castTo<OdDbBlockReference>(&part);
    if (!reference) {
      if (auto corners = cornersAroundText(part); !corners.isEmpty()) texts.push_back(std::move(corners));
      return;
    }
    const LayerVisibility seen(*reference);
    const size_t before = texts.size();
    reference->forEachShown([this](const OdDbEntity& inner) { addTexts(inner); });
    const auto isHidden = [&](OdGePoint3dArray corners) {
      removeClippedAway(*reference, corners);
      return corners.isEmpty();
    };
    texts.erase(std::remove_if(texts.begin() + ptrdiff_t(before), texts.end(), isHidden), texts.end());
    for (const OdDbAttribute* attribute : reference->attributes()) {
      if (!attribute->isInvisible() && attribute->visibility() == OdDb::kVisible && LayerVisibility::show(*attribute))
        addTexts(*attribute);
    }
  }
};

}  // namespace

static Opened<OdDbBreakData> breaksOf(const OdDbObject& dimension) {
  const auto* look = dynamic_cast<const BreakableLook*>(&dimension);
  const auto original = open<OdDbObject>(look ? look->original : OdDbObjectId());
  auto dictionary = open<OdDbDictionary>((original ? *original : dimension).extensionDictionary());
  return dictionary ? dictionary->getAt<OdDbBreakData>(OdDbBreakData::kDictionaryKey, OdDb::kForRead)
                    : Opened<OdDbBreakData>();
}

bool hasBreaks(const OdDbObject& dimension) {
  const auto data = breaksOf(dimension);
  return data && !data->getBreakPointRefs().empty();
}

OdDbObjectId breakDataOf(OdDbObjectId broken) {
  auto object = open<OdDbObject>(broken);
  auto dictionary = open<OdDbDictionary>(object ? object->extensionDictionary() : OdDbObjectId());
  const OdDbObjectId id = dictionary ? dictionary->getAt(OdDbBreakData::kDictionaryKey) : OdDbObjectId();
  return id.isResident() ? id : OdDbObjectId();
}

bool addBreak(OdDbObjectId broken, const OdDbBreakPointRef& reference) {
  OdDbObjectId id = breakDataOf(broken);
  if (!id) {
    auto object = open<OdDbObject>(broken, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!object) return false;
    if (!object->extensionDictionary()) object->createExtensionDictionary();
    auto dictionary = open<OdDbDictionary>(object->extensionDictionary(), OdDb::kForWrite, kOpenOnLockedLayer);
    auto made = std::make_unique<OdDbBreakData>();
    made->setDimObjId(broken);
    auto stored =
        dictionary ? dictionary->setAt(OdDbBreakData::kDictionaryKey, std::move(made)) : Opened<OdDbBreakData>();
    if (!stored) return false;
    id = stored->objectId();
  }
  auto data = open<OdDbBreakData>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!data || data->addBreakPointRef(reference)) return false;
  for (OdDbObjectId crossing : reference.breakPointId().objectIds) {
    if (auto object = open<OdDbObject>(crossing, OdDb::kForWrite, kOpenOnLockedLayer)) object->addPersistentReactor(id);
  }
  return true;
}

void transformBreaks(const OdDbObject& dimension, const OdGeMatrix3d& matrix) {
  auto data = dimension.objectId() ? breaksOf(dimension) : Opened<OdDbBreakData>();
  for (size_t i = 0; data && i < data->getBreakPointRefs().size(); ++i) {
    OdDbBreakPointRef reference = data->getBreakPointRefs()[i];
    if (reference.pointType() != OdDbBreakPointRef::kTwoPoints || data.upgradeOpen()) continue;
    reference.setBreakPoint(matrix * reference.breakPoint());
    reference.setBreakPoint2(matrix * reference.breakPoint2());
    data->setBreakPointRef(i, reference);
  }
}

// Crossing objects are treated as if they had no gaps, since two dimensions may break each other.
static bool drawsCrossing = false;

void cutAtBreaks(const OdDbObject& dimension, double gap, DimensionPicture& picture) {
  if (!hasBreaks(dimension)) return;
  const bool isCrossing = drawsCrossing;
  const ScopedValue whole(drawsCrossing, true);
  const auto data = breaksOf(dimension);
  const auto lineAt = [&](size_t part) {
    return picture.lines[part] < 0 ? nullptr : castTo<OdDbCurve>(picture.parts[part].get());
  };
  std::vector<std::vector<Gap>> gaps(picture.parts.size());
  std::set<std::pair<OdDbObjectIdArray, OdArray<OdDbHandle>>> known;
  for (const OdDbBreakPointRef& reference : data->getBreakPointRefs()) {
    const bool isObject = reference.pointType() == OdDbBreakPointRef::kCrossingObject;
    const OdDbObjectIdArray& path = reference.breakPointId().objectIds;
    if (isObject && (isCrossing || !known.emplace(path, reference.xrefHandles()).second)) continue;
    const auto entity = isObject ? entityInWorld(path, reference.xrefHandles()) : nullptr;
    const auto crossing = entity ? std::optional<Crossing>(*entity) : std::nullopt;
    for (size_t i = 0; i < picture.parts.size(); ++i) {
      const OdDbCurve* curve = lineAt(i);
      double first = 0, second = 0;
      if (curve && crossing) {
        crossing->addGaps(*curve, gap, picture.tips, gaps[i]);
      } else if (curve && reference.pointType() == OdDbBreakPointRef::kTwoPoints &&
                 reference.lineIndex() == picture.lines[i] && distanceAt(*curve, reference.breakPoint(), first) &&
                 distanceAt(*curve, reference.breakPoint2(), second) &&
                 std::abs(first - second) > pointToleranceAt(reference.breakPoint())) {
        gaps[i].push_back({std::min(first, second), std::max(first, second)});
      }
    }
  }
  OdDbEntityArray parts;
  std::vector<int> lines;
  for (size_t i = 0; i < picture.parts.size(); ++i) {
    if (gaps[i].empty()) {
      parts.append(std::move(picture.parts[i]));
    } else {
      cut(*lineAt(i), std::move(gaps[i]), parts);
    }
    lines.resize(parts.size(), picture.lines[i]);
  }
  picture.parts = std::move(parts);
  picture.lines = std::move(lines);
}

// ---- Serialisation ----

OdResult OdDbBreakData::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbBreakData");
  filer.wrInt16(70, 0);
  filer.wrObjectId(330, broken_);
  filer.wrInt32(90, int32_t(references_.size()));
  for (const OdDbBreakPointRef& reference : references_) {
    filer.wrSubclassMarker(L"AcDbBreakPointRef");
    filer.wrInt16(71, reference.pointType());
    filer.wrInt16(72, 0);
    filer.wrInt32(91, reference.lineIndex());
    filer.wrPoint3d(10, reference.breakPoint());
    filer.wrPoint3d(11, reference.breakPoint2());
    for (OdDbObjectId id : reference.breakPointId().objectIds) filer.wrObjectId(331, id);
    if (reference.breakPointId().objectIds.isEmpty()) continue;
    filer.wrInt16(73, OdDb::kEdgeSubentType);
    filer.wrInt32(92, 0);
    for (OdDbHandle handle : reference.xrefHandles()) filer.wrString(301, handle.ascii());
  }
  return eOk;
}

OdResult OdDbBreakData::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbBreakData")) return eBadDxfSequence;
  references_.clear();
  while (int group = filer.nextItem()) {
    if (group == 330) broken_ = filer.rdObjectId();
  }
  while (filer.atSubclassData(L"AcDbBreakPointRef")) {
    OdDbBreakPointRef& reference = references_.emplace_back();
    OdDbFullSubentPath path;
    path.subentId = {OdDb::kEdgeSubentType, 0};
    OdArray<OdDbHandle> handles;
    while (int group = filer.nextItem()) {
      if (group == 71 && filer.rdInt16() == OdDbBreakPointRef::kTwoPoints) {
        reference.setPointType(OdDbBreakPointRef::kTwoPoints);
      }
      if (group == 91) reference.setLineIndex(filer.rdInt32());
      if (group == 10) reference.setBreakPoint(filer.rdPoint3d());
      if (group == 11) reference.setBreakPoint2(filer.rdPoint3d());
      if (group == 301) handles.append(OdDbHandle(filer.rdString()));
      if (group == 331) path.objectIds.append(filer.rdObjectId());
    }
    reference.setBreakPointId(path);
    reference.setXrefHandles(handles);
  }
  return eOk;
}
