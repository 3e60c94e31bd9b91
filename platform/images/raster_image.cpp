/*
 * Places, clips, draws, edits and stores images and wipeouts. Two side vectors and a corner place
 * the image in the model, while its clip outline is kept in pixels; pixelToModel() links the two,
 * and getVertices() uses it to give the outline for frames, snaps and extents. Pixels come from
 * the linked definition, pass through a cache of recoloured pixels in the image, and give way to a
 * frame when there are none. A wipeout shares placement, clip and storage, but fills its outline
 * with the background colour and builds a new frame around it when vertices move.
 */
#include "images/raster_image.h"

#include <unordered_set>

#include "core/displayed_path.h"
#include "core/missing_files.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/stored_values.h"
#include "entities/facts.h"
#include "entities/snap_region.h"
#include "geometry/linear3d.h"
#include "graphics/context.h"
#include "graphics/draw.h"
#include "images/background_loading.h"
#include "images/block_mask.h"
#include "images/page_cache.h"
#include "images/raster_definition.h"

ODRX_DEFINE_ABSTRACT(OdDbImage, OdDbEntity)
ODRX_DEFINE(OdDbRasterImage, OdDbImage, L"IMAGE")
ODRX_DEFINE(OdDbWipeout, OdDbRasterImage, L"WIPEOUT")

// ---- Position ----

// Unit normal of the image plane; zero if the sides are parallel or one has no length. Areas may be very small.
static OdGeVector3d facing(const OdGeVector3d& u, const OdGeVector3d& v) {
  // The cross product has the length area * sine of the angle, so comparing it with area tests the
  // angle alone. Sides of 1e-6 at right angles give 1e-12 for both and pass, where a fixed
  // tolerance would refuse them.
  const double area = u.length() * v.length();
  const OdGeVector3d across = u.crossProduct(v);
  return area > 0 && across.length() > 1e-10 * area ? across / across.length() : OdGeVector3d();
}

OdResult OdDbRasterImage::setImageDefId(OdDbObjectId id) {
  // A null id is accepted and removes the link; another id that doesn't open as a definition is
  // refused before anything changes.
  const auto definition = open<OdDbRasterImageDef>(id);
  if (id && !definition) return eNotThatKindOfClass;
  assertWriteEnabled();
  definition_ = id;
  // Without a known width the size falls back to 100 x 100, or 1 x 1 for a wipeout, because
  // pixelToModel() divides by it.
  size_ = definition && definition->size().x > 0 ? definition->size() : sizeWithoutFile();
  // This uses the new size_, so it has to come after it. An existing clip stays as it is.
  if (clip_.isEmpty()) setClipBoundaryToWholeImage();
  return eOk;
}

OdResult OdDbRasterImage::setOrientation(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v) {
  // Tested before anything is written, so a refused call leaves the image as it was. The normal
  // and the inverse of pixelToModel() need sides that aren't parallel.
  if (facing(u, v).isZeroLength()) return eInvalidInput;
  assertWriteEnabled();
  origin_ = origin;
  u_ = u;
  v_ = v;
  return eOk;
}

OdGeVector3d OdDbRasterImage::normal() const { return facing(u_, v_); }

// One pixel step is a side divided by the pixel count, and y runs against v_. With origin 0,0,
// sides of 200 and 100 and a size of 100 x 50, pixel 10,5 lies at 0 + 10 * 2 = 20 and 100 - 5 * 2
// = 90.
OdGeMatrix3d OdDbRasterImage::pixelToModel() const {
  return OdGeMatrix3d::coordSystem(origin_ + v_, u_ / size_.x, -v_ / size_.y, normal());
}

// The clip is in pixels and follows by itself. A matrix that flattens the image is refused by
// setOrientation().
OdResult OdDbRasterImage::subTransformBy(const OdGeMatrix3d& matrix) {
  return setOrientation(matrix * origin_, matrix * u_, matrix * v_);
}

OdResult OdDbRasterImage::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane.set(origin_, normal());
  planarity = OdDb::kPlanar;
  return eOk;
}

// A copy still refers to the definition link of its source. Forget that, because each image has a link of its own.
void OdDbRasterImage::subAppended() {
  // Opened even if erased, since an erased link of another image has to be forgotten too. The link
  // belongs to the image that owns it, so a different owner reveals a copy.
  const auto link = open<OdDbObject>(reactor_, OdDb::kForRead, kOpenErased);
  if (link && link->ownerId() != objectId()) reactor_ = {};
}

// The recoloured pixels are left out because subWorldDraw() can make them again; a kept state
// would only hold their memory.
std::unique_ptr<OdDbObject> OdDbRasterImage::keptState() const {
  auto kept = OdDbImage::keptState();
  castTo<OdDbRasterImage>(kept.get())->colored_ = {};
  return kept;
}

void OdDbRasterImage::subErase(bool erasing) {
  // Nothing has to be restored when erasing is undone: the next drawing fills the cache again.
  if (erasing) colored_ = {};
}

// ---- Clip ----

OdResult OdDbRasterImage::setClipBoundary(ClipBoundaryType type, const OdGePoint2dArray& points) {
  // A triangle needs four points, since the first one is repeated. The length is tested first, so
  // that first() isn't called on an empty array.
  const bool isClosed = points.length() > 3 && points.first().isEqualTo(points.last());
  if (type == kRect ? points.length() != 2 : type != kPoly || !isClosed) return eInvalidInput;
  assertWriteEnabled();
  clipType_ = type;
  clip_ = points;
  return eOk;
}

OdResult OdDbRasterImage::setClipBoundaryToWholeImage(OdGePoint2d size) {
  // The default argument is 0,0 and therefore means the image's own size.
  if (size.x <= 0 || size.y <= 0) size = size_;
  return setClipBoundary(kRect, OdGePoint2dArray{{0, 0}, size});
}

// A rectangle over the whole image counts as no clip, unless it is inverted: then it hides
// everything and has to take effect.
bool OdDbRasterImage::isWholeImage() const {
  return clip_.isEmpty() ||
         (clipType_ == kRect && clip_[0].isEqualTo({0, 0}) && clip_[1].isEqualTo(size_) && !inverted_);
}

OdResult OdDbRasterImage::getVertices(OdGePoint3dArray& points) const {
  const OdGeMatrix3d toModel = pixelToModel();
  OdGePoint2dArray outline = clip_;
  if (!isClipped()) outline = {{0, 0}, size_};
  // Two opposite corners become a closed outline of five points. With y downwards, 0,0 and 100,50
  // give 0,50, 100,50, 100,0, 0,0 and 0,50: from the lower left corner to the lower right one and
  // around.
  if (outline.length() == 2) {
    const OdGePoint2d a = outline[0], b = outline[1];
    outline = {{a.x, b.y}, b, {b.x, a.y}, a, {a.x, b.y}};
  }
  // Points are added behind those that the caller already has in the array.
  for (OdGePoint2d p : outline) points.append(toModel * OdGePoint3d(p));
  return eOk;
}

// ---- Settings ----

OdResult OdDbRasterImage::setDisplayOpt(DisplayOption option, bool on) {
  change(options_, on ? options_ | option : options_ & ~option);
  return eOk;
}
OdResult OdDbRasterImage::setClipInverted(bool inverted) {
  change(inverted_, inverted);
  return eOk;
}
// The reference is to a field of this same image; brightness, contrast and fade share the range
// check, which admits both 0 and 100.
OdResult OdDbRasterImage::setPercent(int& which, int percent) {
  if (percent < 0 || percent > 100) return eInvalidInput;
  change(which, percent);
  return eOk;
}

// ---- Drawing ----

namespace {

// IMAGEFRAME: 0 no frames, 1 frames, 2 frames on the screen only.
bool isFrameShown(const OdDbDatabase* drawing, bool isPlotted) {
  OdResBuf frame;
  // An image that isn't in a drawing yet follows the setting of the working one.
  if (!drawing) drawing = workingDatabase();
  return drawing && drawing->headerVar(L"IMAGEFRAME", frame) && frame.integer() != 0 &&
         !(isPlotted && frame.integer() == 2);
}

}  // namespace

bool OdDbRasterImage::subWorldDraw(OdGiWorldDraw* draw) const {
  OdGiGeometry& geometry = draw->geometry();
  const auto definition = open<OdDbRasterImageDef>(definition_);
  // With kShow off no pixels are requested, and the image ends as a bare frame below.
  const ShownPage shown = definition && options_ & kShow ? definition->pixelsToShow(objectId()) : ShownPage();
  std::shared_ptr<const Pixels> pixels = shown.picture;
  if (pixels) {
    PictureColors colors{brightness_, contrast_, fade_, bool(options_ & kTransparent)};
    // White becomes clear only in transparent images with two colours, and only those get light
    // ink on a dark background.
    colors.isWhiteClear = colors.isTransparent && definition->isBitonal();
    colors.isInkLight = colors.isWhiteClear && draw->context() && draw->context()->isOnDark;
    const auto settings = OdDbRasterVariables::openRasterVariables(OdDb::kForRead, database());
    // Draft quality is for the screen: plots ignore the setting, and so do drawings without one.
    colors.isDraft = settings && !settings->imageQuality() && !(draw->context() && draw->context()->isPlotted);
    pixels = colored_.of(pixels, colors);
    // No result from recolouring is reported as lack of memory, and the frame then stands in for
    // the picture.
    if (!pixels) noteWithoutMemory(definition->sourceFileName());
  }
  if (pixels) {
    OdGiClipBoundary clip;
    const bool isClipped = this->isClipped();
    if (isClipped) {
      clip.points = clip_;
      // The clip points are in pixels, so the clip needs the way from the model back to pixels.
      // The push must be matched by the pop after the image.
      clip.toClipSpace = pixelToModel().inverse();
      clip.inverted = inverted_;
      geometry.pushClipBoundary(clip);
    }
    // Other programs and older releases use the size of the image before it is turned upright.
    const OdGePoint2d upright = definition->size();
    // Example: a size_ of 400 x 300 with an upright picture of 300 x 400. A square can't be told
    // apart this way and is drawn without a turn.
    const bool isLying = size_.x != size_.y && size_.isEqualTo({upright.y, upright.x});
    const int turns = isLying ? definition->quarterTurns() : 0;
    // With 1 turn the picture starts at the frame's lower right corner, its width runs up along v_
    // and its height back along u_. With -1 it starts at the upper left corner, and its width runs
    // down. Both fill the same frame as an unturned picture.
    if (turns)
      geometry.image(turns > 0 ? origin_ + u_ : origin_ + v_, v_ * turns, u_ * -turns, pixels);
    else
      geometry.image(origin_, u_, v_, pixels);
    if (isClipped) geometry.popClipBoundary();
  }
  const bool isIncomplete = definition && (!pixels || definition->isCutOff());
  // Pictures that are still coming, unloaded or switched off aren't reported as missing.
  if (isIncomplete && !shown.isComing && definition->isLoaded() && options_ & kShow)
    noteMissingFile(definition->sourceFileName());
  if (!pixels) colored_ = {};
  // If the picture is missing, always show the frame.
  if (!pixels || isFrameShown(database(), draw->context() && draw->context()->isPlotted)) {
    OdGePoint3dArray outline;
    getVertices(outline);
    geometry.polyline(outline);
  }
  return true;
}

OdResult OdDbRasterImage::getGeomExtents(OdGeExtents3d& extents) const {
  OdGePoint3dArray outline;
  getVertices(outline);
  if (isClipped() && inverted_) getGripPoints(outline);  // an inverted clip shows the outer parts of the image
  for (const OdGePoint3d& p : outline) extents.addPoint(p);
  return eOk;
}

// Invisible frames are no boundaries: many images have transparent borders.
void OdDbRasterImage::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  // Boundaries are for the screen, so a frame that is left out of plots still counts.
  if (isFrameShown(database(), false)) addFrame(curves);
}

void OdDbRasterImage::addFrame(OdArray<std::unique_ptr<OdGeCurve3d>>& curves) const {
  OdGePoint3dArray outline;
  getVertices(outline);
  // The outline is closed, so neighbouring points give all its sides: five points, four segments.
  // An empty outline gives none.
  for (int i = 0; i + 1 < outline.length(); ++i) {
    curves.append(std::make_unique<OdGeLineSeg3d>(outline[i], outline[i + 1]));
  }
}

OdResult OdDbRasterImage::getGripPoints(OdGePoint3dArray& points) const {
  // The order goes around the frame; moveGripPointsAt() relies on it to find the opposite corner
  // two places further.
  for (const OdGePoint3d& p : {origin_, origin_ + u_, origin_ + u_ + v_, origin_ + v_}) points.append(p);
  return eOk;
}

// Moving a corner scales the image about the opposite corner and keeps its proportions.
OdResult OdDbRasterImage::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.length() != 1) return transformBy(OdGeMatrix3d::translation(offset));
  OdGePoint3dArray corners;
  getGripPoints(corners);
  const OdGePoint3d &moved = corners[indices[0]], &fixed = corners[(indices[0] + 2) % 4];
  const OdGeVector3d diagonal = moved - fixed;
  // The new corner is projected onto the diagonal. For a diagonal of 4,3 an offset of 4,3 gives 50
  // / 25 = 2, and the perpendicular offset -3,4 gives 1, no change. Reaching or passing the fixed
  // corner gives 0 or less, which is refused.
  const double scale = (diagonal + offset).dotProduct(diagonal) / diagonal.dotProduct(diagonal);
  return scale > 1e-9 ? transformBy(OdGeMatrix3d::scaling(scale, fixed)) : eInvalidInput;
}

OdResult OdDbRasterImage::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d&, const OdGePoint3d&,
                                         const OdGeMatrix3d&, OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapInsertion && offersSnaps({&origin_, 1})) points.append(origin_);
  if (mode != OdDb::kSnapEnd) return eOk;
  OdGePoint3dArray outline;
  if (const OdResult result = getVertices(outline); result != eOk) return result;
  // A copy is appended, so that no reference into the array is used while it grows.
  if (!outline.first().isEqualTo(outline.last())) outline.append(OdGePoint3d(outline.first()));
  offerCorners(outline, points);
  return eOk;
}

void OdDbRasterImage::describe(Facts& facts) const {
  if (const auto definition = open<OdDbRasterImageDef>(definition_)) {
    facts.append({L"file", displayedPath(definition->sourceFileName())});
  }
  facts.append({L"lower left corner", pointText(origin_)});
  facts.append({L"width", kvdbRToS(u_.length())});
  facts.append({L"height", kvdbRToS(v_.length())});
}

// ---- DXF groups ----

namespace {
struct FromPixelCenter : Unconverted {  // in files the centre of the first pixel is the origin
  // A corner at 0,0 is stored as -0.5,-0.5 and gets the half pixel back when read.
  static constexpr OdGeVector2d half{0.5, 0.5};
  OdGePoint2d stored(OdGePoint2d point) const { return point - half; }
  void read(OdGePoint2d stored, OdGePoint2d& point) const { point = stored + half; }
};
}  // namespace

// Writing and reading share this list, so both keep the same groups. Files hold the sides per
// pixel: a width of 200 over 100 pixels is stored as 2. Reading puts that value into u_ and v_
// unchanged, because the size comes in a later group; dxfInFields() multiplies it afterwards.
template <class Self, class Row>
void OdDbRasterImage::storedValues(Self& s, OdGePoint2dArray& clip, std::optional<bool>& isClipping, const Row& row) {
  using Image = OdDbRasterImage;
  row.derived(90, 0);
  row(10, s.origin_);
  row(
      11, s, [](const Image& s) { return s.u_ / s.size_.x; }, [](Image& s, const OdGeVector3d& u) { s.u_ = u; });
  row(
      12, s, [](const Image& s) { return s.v_ / s.size_.y; }, [](Image& s, const OdGeVector3d& v) { s.v_ = v; });
  row(13, s.size_);
  row(340, s.definition_, always);
  row(70, s.options_);
  row(280, isClipping);
  row(281, s.brightness_, between(0, 100));
  row(282, s.contrast_, between(0, 100));
  row(283, s.fade_, between(0, 100));
  row(360, s.reactor_, always);
  row(71, s.clipType_, between(kRect, kPoly));
  row.derived(91, clip.length());
  row(14, clip, FromPixelCenter());
  row(290, s.inverted_, unless(false));
}

OdResult OdDbRasterImage::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(isA() == OdDbWipeout::desc() ? L"AcDbWipeout" : L"AcDbRasterImage");
  // An image without a clip writes its whole rectangle, in a local copy that leaves the image
  // unchanged.
  OdGePoint2dArray clip = clip_.isEmpty() ? OdGePoint2dArray{{0, 0}, size_} : clip_;
  std::optional<bool> isClipping = isClipped();
  storedValues(*this, clip, isClipping, WriteRow{filer});
  return eOk;
}

OdResult OdDbRasterImage::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRasterImage") && !filer.atSubclassData(L"AcDbWipeout")) return eBadDxfSequence;
  clip_.clear();
  std::optional<bool> isClipping;
  while (int group = filer.nextItem()) storedValues(*this, clip_, isClipping, ReadRow{filer, group});
  // Otherwise the wipeout would be erased with an image that it doesn't show.
  if (isA() == OdDbWipeout::desc()) definition_ = {};
  // Keeps the four known display options, 1 + 2 + 4 + 8, and drops other bits.
  options_ &= 15;
  // Written with negations so that a size that isn't a number fails too.
  if (!(size_.x > 0) || !(size_.y > 0)) return eInvalidInput;
  // Only now is the size known and positive: 2 per pixel over 100 pixels becomes a width of 200.
  u_ *= size_.x;
  v_ *= size_.y;
  if (facing(u_, v_).isZeroLength()) return eInvalidInput;
  // An unusable clip doesn't cost the image; it is shown whole instead.
  if (clipType_ == kRect ? clip_.length() != 2 : clip_.length() < 3) {
    clip_.clear();
    clipType_ = kRect;
  }
  // Files may leave the polygon open, while the rest of the code expects the first point again at
  // the end.
  if (clipType_ == kPoly && !clip_.first().isEqualTo(clip_.last())) clip_.append(OdGePoint2d(clip_.first()));
  // For images without a clip boundary the flag has no meaning.
  if (isClipping && (*isClipping || !isWholeImage())) options_ = *isClipping ? options_ | kClip : options_ & ~kClip;
  return eOk;
}

// ---- Wipeouts ----

OdDbWipeout::OdDbWipeout() {
  setDisplayOpt(kShow, true);
  // Without this option getVertices() would ignore the clip and return the whole frame.
  setDisplayOpt(kClip, true);
}

Opened<OdDbWipeout> OdDbWipeout::append(OdDbObjectId& id) {
  // The id stays null whenever nothing is added.
  id = {};
  auto space = open<OdDbBlockTableRecord>(workingDatabase()->currentSpaceId(), OdDb::kForWrite);
  if (!space) return {};
  auto wipeout = std::make_unique<OdDbWipeout>();
  wipeout->setDatabaseDefaults(workingDatabase());
  auto added = space->appendOdDbEntity(std::move(wipeout));
  if (added) id = added->objectId();
  return added;
}

bool OdDbWipeout::frame() const {
  const OdDbDatabase* drawing = database() ? database() : workingDatabase();
  if (!drawing) return true;
  const auto variables = open<OdDbWipeoutVariables>(drawing->getNamedObjectsDictionary()->getAt(L"ACAD_WIPEOUT_VARS"));
  // Drawings that store no setting show the frames.
  return !variables || variables->showFrame();
}

// Grip numbers are positions in the outline; moveGripPointsAt() depends on that.
OdResult OdDbWipeout::getGripPoints(OdGePoint3dArray& points) const {
  OdGePoint3dArray outline;
  getVertices(outline);
  if (outline.length() > 1) outline.pop_back();  // repeats the first point
  for (const OdGePoint3d& p : outline) points.append(p);
  return eOk;
}

OdResult OdDbWipeout::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  OdGePoint3dArray corners;
  getGripPoints(corners);
  // If every vertex moves, the shape stays, so the clip needn't be calculated again.
  if (indices.length() >= corners.length()) return transformBy(OdGeMatrix3d::translation(offset));
  // Both matrices belong to the old frame and must be taken before setOrientation() replaces it.
  const OdGeMatrix3d toModel = pixelToModel(), toPixels = toModel.inverse();
  const std::unordered_set<int> moved(indices.begin(), indices.end());
  OdGePoint2dArray outline;
  OdGeExtents2d box;
  for (int i = 0; i < corners.length(); ++i) {
    // Dropping the third coordinate removes any movement out of the wipeout's plane.
    outline.append((toPixels * (corners[i] + (moved.contains(i) ? offset : OdGeVector3d()))).convert2d());
    box.addPoint(outline.last());
  }
  outline.append(OdGePoint2d(outline.first()));
  // The image frame must contain the whole outline, so recalculate it.
  const OdGeVector2d extent = box.maxPoint - box.minPoint;
  // The longer extent serves for both sides, so even an outline without height gets a frame with
  // an area. Only an outline that shrinks to one point is refused.
  const double side = std::max(extent.x, extent.y);
  if (!(side > 0)) return eInvalidInput;
  // In pixels y runs downwards, so the lower edge is at the least y plus the side. For a box from
  // 0,0 to 2,1 the side is 2 and the origin is at pixel 0,2.
  const OdGePoint3d origin = toModel * OdGePoint3d(box.minPoint.x, box.minPoint.y + side, 0);
  const OdGeVector3d u = toModel.column(0) * side, v = -toModel.column(1) * side;
  if (const OdResult result = setOrientation(origin, u, v)) return result;
  // Scales the points to the new frame, once it has been accepted. In the example 2,1 becomes
  // 1,0.5 if the image size is 1 x 1, and it keeps its place in the model.
  for (OdGePoint2d& p : outline)
    p = {(p.x - box.minPoint.x) / side * imageSize().x, (p.y - box.minPoint.y) / side * imageSize().y};
  return setClipBoundary(kPoly, outline);
}

void OdDbWipeout::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  if (frame()) addFrame(curves);
}

OdResult OdDbWipeout::getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint,
                                     const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                     OdGePoint3dArray& points) const {
  return frame() ? OdDbRasterImage::getOsnapPoints(mode, marker, pickPoint, lastPoint, worldToEye, points) : eOk;
}

bool OdDbWipeout::subWorldDraw(OdGiWorldDraw* draw) const {
  OdGePoint3dArray outline;
  getVertices(outline);
  const OdGeMatrix3d toBlock = toShownBlock(*this, draw->context());
  for (OdGePoint3d& corner : outline) corner.transformBy(toBlock);
  OdGiArea mask;
  mask.inBackgroundColor = true;
  mask.loops.push_back(outline);
  // The fill comes first, or it would cover the frame. With kShow off the frame can still appear.
  if (isSetDisplayOpt(kShow)) draw->geometry().area(mask);
  if (frame()) draw->geometry().polyline(outline);
  return true;
}
