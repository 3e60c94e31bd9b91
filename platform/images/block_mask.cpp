/*
 * Keeps wipeouts fitted to the outline of a block reference. A data object in the reference's
 * extension dictionary lists the wipeouts and is a persistent reactor of the reference and of each
 * of them. attachBlockBreakData() sets up these links; afterwards modified() requests followUp(),
 * which either refits the masks or drops those that were changed on their own, and erased()
 * removes what has lost its partner. Drawing code can go the other way, from a wipeout to its
 * block, with blockAbove() and toShownBlock().
 */
#include "images/block_mask.h"

#include "blocks/block_reference.h"
#include "database/dictionary.h"
#include "database/id_set.h"
#include "database/stored_values.h"
#include "entities/before_command.h"
#include "entities/spatial_index.h"
#include "geometry/tolerances.h"
#include "graphics/context.h"
#include "graphics/vectorizer.h"
#include "graphics/view.h"
#include "images/raster_image.h"
#include "images/underlay_reference.h"

ODRX_DEFINE_COPYING(CKvBlockBreakReactorData, OdDbObject)
OdRxClass* CKvBlockBreakReactorData::desc() {
  static OdRxClass type(
      L"CKvBlockBreakReactorData", OdDbObject::desc(),
      [] { return std::unique_ptr<OdRxObject>(new CKvBlockBreakReactorData); }, L"CKVBLOCKBREAKDATA",
      L"VORNEBLOCKBREAK");
  return &type;
}
// Calls desc() during static initialization, so that the class is described without anyone having
// to use it first.
[[maybe_unused]] static OdRxClass* const registered = CKvBlockBreakReactorData::desc();

// Supplies the loops when followsOutline_ is set. While it is null, outline() returns no loops in
// that case.
std::vector<OdGePoint3dArray> (*loopsAround)(OdDbObjectId reference) = nullptr;

void CKvBlockBreakReactorData::setData(OdDbObjectId reference, const OdDbObjectIdArray& wipeouts, bool followsOutline) {
  assertWriteEnabled();
  reference_ = reference;
  wipeouts_ = wipeouts;
  followsOutline_ = followsOutline;
}

// Changes of a wipeout count only if the reference hasn't changed in the same command. When both
// are moved together, the notification from the reference is enough.
void CKvBlockBreakReactorData::modified(const OdDbObject* notifier) {
  OdDbObject::modified(notifier);
  if (notifier->objectId() == reference_ || haveMasksChangedAlone()) followUpLater(objectId());
}

// Tells a user editing a mask from a change that involves the block: some wipeout has an earlier
// state in this command, the reference has none.
bool CKvBlockBreakReactorData::haveMasksChangedAlone() const {
  return !objectBeforeCommand(reference_) && std::ranges::any_of(wipeouts_, objectBeforeCommand);
}

// Bounding box of the block's contents, transformed by the reference.
static OdGePoint3dArray boxAround(const OdDbBlockReference& reference) {
  const OdGeExtents3d box = extentsOf(reference.blockTableRecord());
  if (!box.isValid()) return {};
  const OdGePoint3d &a = box.minPoint, &b = box.maxPoint;
  OdGePoint3dArray corners{{a.x, a.y, 0}, {b.x, a.y, 0}, {b.x, b.y, 0}, {a.x, b.y, 0}};
  // Transforms the corners one by one, so a rotated reference gets a rotated rectangle rather than
  // a larger upright one.
  for (OdGePoint3d& corner : corners) corner.transformBy(reference.blockTransform());
  return corners;
}

// Returns an empty handle if the wipeout can't be opened or mayFollow() refuses it, so callers
// need a single test.
static Opened<OdDbWipeout> openMask(OdDbObjectId id, const OdDbEntity& reference) {
  auto wipeout = open<OdDbWipeout>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (wipeout && !mayFollow(*wipeout, reference)) wipeout.close();
  return wipeout;
}

// The position of a loop matters: followUp() fits the wipeout with the same index to it. The box
// is a single loop, which is empty if the block has no extents.
std::vector<OdGePoint3dArray> CKvBlockBreakReactorData::outline() const {
  const auto reference = open<OdDbBlockReference>(reference_);
  if (!reference) return {};
  if (!followsOutline_) return {boxAround(*reference)};
  return loopsAround ? loopsAround(reference_) : std::vector<OdGePoint3dArray>();
}

// Centroid and area of a polygon, for comparing polygons that may start at different vertices.
static std::pair<OdGePoint3d, double> middleAndArea(const OdGePoint3dArray& polygon) {
  OdGeVector3d round, toMiddle;
  const auto corner = [&](size_t i) { return polygon[i] - polygon[0]; };
  for (size_t i = 1; i < polygon.size(); ++i) round += corner(i - 1).crossProduct(corner(i));
  const double area = round.length();
  if (area == 0) return {};
  for (size_t i = 1; i < polygon.size(); ++i)
    toMiddle += (corner(i - 1) + corner(i)) * (corner(i - 1).crossProduct(corner(i)).dotProduct(round) / area);
  return {polygon[0] + toMiddle / (3 * area), area / 2};
}

// Keeps a wipeout if its centroid and area match any loop, whatever its index. Those that can't be
// opened or are listed twice are dropped as well.
void CKvBlockBreakReactorData::detachForeignWipeouts() {
  const std::vector<OdGePoint3dArray> loops = outline();
  OdDbObjectIdArray own = wipeouts_;
  IdSet known;
  std::erase_if(own, [&](OdDbObjectId id) {
    const auto wipeout = open<OdDbWipeout>(id);
    if (!wipeout || !known.add(id)) return true;
    OdGePoint3dArray corners;
    wipeout->getVertices(corners);
    const auto [middle, area] = middleAndArea(corners);
    return std::ranges::none_of(loops, [&](const OdGePoint3dArray& loop) {
      const auto [other, otherArea] = middleAndArea(loop);
      // The tolerance is relative: an area of 200 may differ by 0.0002.
      return isSamePlace(middle, other) && std::abs(area - otherArea) <= 1e-6 * area;
    });
  });
  // Without a difference the object needn't be writable and isn't modified.
  if (own == wipeouts_) return;
  assertWriteEnabled();
  wipeouts_ = own;
  if (own.isEmpty()) detach();
}

void CKvBlockBreakReactorData::followUp() {
  const auto reference = open<OdDbBlockReference>(reference_);
  // Data created in this command is left alone, with the wipeouts as they were attached.
  if (!reference || isNewInCommand(objectId())) return;
  if (haveMasksChangedAlone()) return detachForeignWipeouts();
  const std::vector<OdGePoint3dArray> loops = outline();
  // Surplus loops or wipeouts have no partner and are left as they are.
  for (size_t i = 0; i < std::min(loops.size(), wipeouts_.size()); ++i) {
    const auto wipeout = openMask(wipeouts_[i], *reference);
    if (!wipeout || loops[i].isEmpty()) continue;
    // Clip boundaries are stored in the pixel coordinates of the image, so the world points go
    // back through the wipeout's own placement.
    const OdGeMatrix3d toPixels = wipeout->pixelToModel().inverse();
    OdGePoint2dArray clip;
    for (const OdGePoint3d& point : loops[i]) clip.append((toPixels * point).convert2d());
    // Closes the polygon. The copy avoids passing a reference into the array that append() may
    // reallocate.
    clip.append(OdGePoint2d(clip.first()));
    wipeout->setClipBoundary(OdDbRasterImage::kPoly, clip);
  }
}

// Erases the wipeouts with their reference, and this object with the last wipeout.
void CKvBlockBreakReactorData::erased(const OdDbObject* notifier, bool erasing) {
  // Notifications that an object was restored are ignored.
  if (!erasing) return;
  if (const auto* reference = OdDbEntity::cast(notifier); reference && reference->objectId() == reference_) {
    for (OdDbObjectId id : wipeouts_) {
      if (const auto wipeout = openMask(id, *reference)) wipeout->erase();
    }
  } else if (wipeouts_.contains(notifier->objectId())) {
    // Erasing one of three wipeouts leaves the other two linked; erasing the last one ends the
    // relation.
    assertWriteEnabled();
    wipeouts_.erase(wipeouts_.begin() + wipeouts_.find(notifier->objectId()));
    if (wipeouts_.isEmpty()) detach();
  }
}

// Undoes the link from the reference and the dictionary entry. The reactor lists of the wipeouts
// aren't touched, which is why readers of those lists must check wipeouts_ too.
void CKvBlockBreakReactorData::detach() {
  const auto reference = open<OdDbBlockReference>(reference_, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!reference) return;
  reference->removePersistentReactor(objectId());
  const auto dictionary = open<OdDbDictionary>(reference->extensionDictionary(), OdDb::kForWrite);
  if (dictionary) dictionary->remove(kDictionaryKey);
}

template <class Self, class Row>
void CKvBlockBreakReactorData::storedValues(Self& s, const Row& row) {
  row(331, s.reference_, always);
  row(291, s.followsOutline_);
  // The count is taken from the list instead of a field of its own, so the two can't disagree when
  // written.
  row.derived(91, s.wipeouts_.length());
  row(332, s.wipeouts_, always);
}
STORED_BY_ROWS(CKvBlockBreakReactorData, OdDbObject, L"CKVBLOCKBREAKDATA")

void attachBlockBreakData(OdDbObjectId id, const OdDbObjectIdArray& wipeouts, bool followsOutline) {
  const auto reference = open<OdDbBlockReference>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!reference) return;
  if (reference->extensionDictionary().isNull()) reference->createExtensionDictionary();
  const auto dictionary = open<OdDbDictionary>(reference->extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return;
  if (const auto old =
          dictionary->getAt<CKvBlockBreakReactorData>(CKvBlockBreakReactorData::kDictionaryKey, OdDb::kForWrite)) {
    // Handles the old data as if the reference had been erased, which removes its wipeouts. The
    // new list must therefore not reuse them. An empty new list just takes the masks away.
    old->erased(reference.get(), true);
    reference->removePersistentReactor(old->objectId());
    old->erase();
  }
  if (wipeouts.isEmpty()) return;
  const auto data =
      dictionary->setAt(CKvBlockBreakReactorData::kDictionaryKey, std::make_unique<CKvBlockBreakReactorData>());
  if (!data) return;
  data->setData(id, wipeouts, followsOutline);
  reference->addPersistentReactor(data->objectId());
  for (OdDbObjectId each : wipeouts) {
    if (const auto wipeout = open<OdDbWipeout>(each, OdDb::kForWrite, kOpenOnLockedLayer)) {
      wipeout->addPersistentReactor(data->objectId());
    }
  }
}

// A reactor entry alone proves nothing, as a wipeout dropped from the list may still have it.
// Returns a null id if no data object lists the wipeout.
OdDbObjectId blockAbove(const OdDbWipeout& wipeout) {
  for (OdDbObjectId id : wipeout.persistentReactors())
    if (const auto data = open<CKvBlockBreakReactorData>(id); data && data->wipeouts_.contains(wipeout.objectId()))
      return data->reference_;
  return {};
}

OdGeMatrix3d toShownBlock(const OdDbWipeout& wipeout, const OdGiContext* viewport) {
  const auto reference = open<OdDbBlockReference>(viewport ? blockAbove(wipeout) : OdDbObjectId());
  std::unique_ptr<OdRxObject> look;  // its representation at the scale of the viewport
  if (reference) viewport->shown(reference.get(), look);
  const auto* there = castTo<OdDbBlockReference>(look.get());
  // Undoes the placement of the reference and applies the one shown. With both at (5, 0) and the
  // shown one twice as large, (6, 0) becomes (1, 0) in the block and then (7, 0). Without a
  // viewport, a block or a separate representation it is the identity.
  return there ? there->blockTransform() * reference->blockTransform().inverse() : OdGeMatrix3d();
}
