#include "images/underlay_reference.h"

#include "core/displayed_path.h"
#include "core/missing_files.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/stored_values.h"
#include "database/symbol_tables.h"
#include "entities/curve.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "entities/snap_region.h"
#include "geometry/curve3d.h"
#include "geometry/linear3d.h"
#include "geometry/plane.h"
#include "graphics/context.h"
#include "graphics/draw.h"
#include "graphics/pixels.h"
#include "graphics/view.h"
#include "images/curve_outline.h"
#include "images/page_cache.h"
#include "images/underlay_definition.h"

ODRX_DEFINE_ABSTRACT(OdDbUnderlayReference, OdDbEntity)
ODRX_DEFINE(OdDbPdfReference, OdDbUnderlayReference, L"PDFUNDERLAY")
ODRX_DEFINE(OdDbDwfReference, OdDbUnderlayReference, L"DWFUNDERLAY")
ODRX_DEFINE(OdDbDgnReference, OdDbUnderlayReference, L"DGNUNDERLAY")

// ---- Position ----

OdResult OdDbUnderlayReference::setDefinitionId(OdDbObjectId id) {
  if (!open<OdDbUnderlayDefinition>(id)) return eNotThatKindOfClass;
  change(definition_, id);
  return eOk;
}
OdResult OdDbUnderlayReference::setPosition(const OdGePoint3d& position) {
  change(position_, position);
  return eOk;
}
double OdDbUnderlayReference::realSize() const {
  const auto definition = open<OdDbUnderlayDefinition>(definition_);
  if (!database() || !definition || castTo<OdDbDgnReference>(this)) return 1;
  const bool isOnLayout = blockId() == database()->getPaperSpaceId();
  return oddbGetUnitsConversion(OdDb::UnitsValue(definition->pageUnits()),
                                isOnLayout ? layoutUnit(*database()) : database()->insunits());
}
OdResult OdDbUnderlayReference::setScaleFactors(const OdGeScale3d& scale) {
  if (!scale.sx || !scale.sy || !scale.sz) return eInvalidInput;
  change(scale_, scale);
  return eOk;
}
OdResult OdDbUnderlayReference::setRotation(double angle) {
  change(rotation_, angle);
  return eOk;
}
OdResult OdDbUnderlayReference::setNormal(const OdGeVector3d& normal) {
  assertWriteEnabled();
  return unitNormal(normal, normal_) ? eOk : eInvalidInput;
}

OdGeMatrix3d OdDbUnderlayReference::transform() const {
  const OdGeVector3d x = ecsDirection(rotation_, normal_), y = normal_.crossProduct(x);
  return OdGeMatrix3d::coordSystem(position_, x * scale_.sx, y * scale_.sy, normal_ * scale_.sz);
}

OdResult OdDbUnderlayReference::subTransformBy(const OdGeMatrix3d& matrix) {
  const OdGeMatrix3d now = matrix * transform();
  const OdGeVector3d x = now.column(0), y = now.column(1), z = now.column(2);
  if (!(x.length() > 0 && y.length() > 0 && z.length() > 0)) return eCannotScaleNonUniformly;
  if (!x.isPerpendicularTo(y, OdGeTol(1e-9))) return eCannotScaleNonUniformly;
  assertWriteEnabled();
  // Mirroring is stored as a negative height.
  const OdGeVector3d normal = z / std::copysign(z.length(), scale_.sz),
                     along = x / std::copysign(x.length(), scale_.sx);
  const bool isMirrored = normal.crossProduct(along).dotProduct(y) < 0;
  scale_ = {std::copysign(x.length(), scale_.sx), isMirrored ? -y.length() : y.length(),
            std::copysign(z.length(), scale_.sz)};
  unitNormal(normal, normal_);
  rotation_ = ecsAngle(along, normal_);
  position_ = now.origin();
  return eOk;
}

OdResult OdDbUnderlayReference::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane.set(position_, normal_);
  planarity = OdDb::kPlanar;
  return eOk;
}

// ---- Clip ----

OdResult OdDbUnderlayReference::setClipBoundary(const OdGePoint2dArray& points) {
  if (points.length() == 1) return eInvalidInput;
  assertWriteEnabled();
  clip_ = points;
  if (points.length() == 2) {  // lower left corner first
    const OdGePoint2d a = points[0], b = points[1];
    clip_ = {{std::min(a.x, b.x), std::min(a.y, b.y)}, {std::max(a.x, b.x), std::max(a.y, b.y)}};
  }
  return eOk;
}

OdResult OdDbUnderlayReference::generateClipBoundaryFromPline(OdDbObjectId polyline) {
  const auto curve = open<OdDbCurve>(polyline);
  if (!curve) return eInvalidInput;
  const OdGePoint2dArray clip = outlineAlong(*curve, transform().inverse());
  double area = 0;
  // Total area, in which the two halves of a figure of eight don't cancel out.
  for (int i = 1; i + 1 < clip.length(); ++i) area += std::abs((clip[i] - clip[0]).crossProduct(clip[i + 1] - clip[0]));
  return clip.length() > 2 && area > 1e-10 ? setClipBoundary(clip) : eInvalidInput;
}

OdGePoint2dArray OdDbUnderlayReference::outline() const {
  OdGePoint2dArray points = clip_;
  if (!isClipped() || isClipInverted() || clip_.length() < 2) {
    const auto definition = open<OdDbUnderlayDefinition>(definition_);
    points = {definition ? definition->pageStart() : OdGePoint2d(),
              definition ? definition->pageSize() : OdGePoint2d(8.5, 11)};
  }
  if (points.length() == 2) {
    const OdGePoint2d a = points[0], b = points[1];
    points = {a, {b.x, a.y}, b, {a.x, b.y}};
  }
  return points;
}

OdResult OdDbUnderlayReference::getVertices(OdGePoint3dArray& points) const {
  const OdGeMatrix3d toWorld = transform();
  for (const OdGePoint2d& point : outline()) points.append(toWorld * OdGePoint3d(point));
  points.append(OdGePoint3d(points.first()));
  return eOk;
}

// ---- Settings ----

OdResult OdDbUnderlayReference::setFlag(Flag flag, bool on) {
  change(flags_, on ? flags_ | flag : flags_ & ~flag);
  return eOk;
}
OdResult OdDbUnderlayReference::setFade(int percent) {
  if (percent < 0 || percent > 100) return eInvalidInput;
  change(fade_, percent);
  return eOk;
}
OdResult OdDbUnderlayReference::setContrast(int percent) {
  if (percent < 0 || percent > 100) return eInvalidInput;
  change(contrast_, percent);
  return eOk;
}

// ---- Layers ----

// Layer states are stored in extended data, as pairs of layer name and on/off. They survive versions of the file in
// which a layer is missing.
static constexpr const wchar_t* layerData = L"UNDERLAY_LAYERS";

std::vector<OdUnderlayLayer> OdDbUnderlayReference::layers() const {
  std::vector<OdUnderlayLayer> layers;
  const auto definition = open<OdDbUnderlayDefinition>(definition_);
  const auto file = definition ? definition->file() : nullptr;
  if (!file) return layers;
  for (const PageFile::Layer& layer : file->layers()) layers.push_back({layer.name, layer.isOn});
  const OdResBufList data = xData(layerData);
  for (size_t i = 1; i + 1 < data.size(); i += 2)
    for (OdUnderlayLayer& layer : layers)  // files merged from several others may contain duplicate names
      if (layer.name == data[i].text()) layer.isOn = data[i + 1].integer() != 0;
  return layers;
}

std::vector<OdString> OdDbUnderlayReference::layersOff() const {
  std::vector<OdString> off;
  const OdResBufList data = xData(layerData);
  for (size_t i = 1; i + 1 < data.size(); i += 2)
    if (!data[i + 1].integer()) off.push_back(data[i].text());
  return off;
}

OdResult OdDbUnderlayReference::setUnderlayLayer(int index, const OdUnderlayLayer& layer) {
  const auto all = layers();
  if (index < 0 || index >= int(all.size())) return eInvalidIndex;
  OdResBufList data = xData(layerData);
  if (data.empty()) data.emplace_back(1001, layerData);
  const OdResBuf name{1000, all[size_t(index)].name}, state{1070, int(layer.isOn)};
  const auto known = std::ranges::find(data, name);
  if (known == data.end())
    data.insert(data.end(), {name, state});
  else
    known[1] = state;
  if (database()) registerApplication(database(), layerData);
  return setXData(data);
}

// ---- Drawing ----

namespace {

// Pixels along the longer side; of larger pages only the visible parts are rendered.
constexpr double finestWhole = 2048;

void takeSize(WantedPage& wanted, const UnderlayItem& item, double pixels) {
  const OdGeVector2d size = item.most - item.least;
  const auto side = [&](double length) {
    return std::max(1, int(std::lround(pixels * length / std::max(size.x, size.y))));
  };
  wanted.width = side(size.x);
  wanted.height = side(size.y);
}

// For plotting: the visible part of the page, which is rendered as one image. nullopt if nothing is visible.
std::optional<UnderlayItem> partInSight(OdGiWorldDraw& draw, const UnderlayItem& item, const OdGeMatrix3d& toWorld,
                                        PageLook& look) {
  if (!draw.region()) return item;
  const ViewPrism region = draw.region()->within(draw.geometry().getModelToWorldTransform());
  const OdGePoint3d corners[] = {toWorld * OdGePoint3d(item.least), toWorld * OdGePoint3d(item.most.x, item.least.y, 0),
                                 toWorld * OdGePoint3d(item.most), toWorld * OdGePoint3d(item.least.x, item.most.y, 0)};
  OdGeExtents2d box;
  for (const OdGePoint3d& point : region.pieceInSight(corners)) box.addPoint((toWorld.inverse() * point).convert2d());
  const OdGeVector2d size = item.most - item.least, part = box.maxPoint - box.minPoint;
  if (!box.isValid() || !(part.x > 0) || !(part.y > 0)) return {};
  look.columns = size.x / part.x;
  look.column = (box.minPoint.x - item.least.x) / part.x;
  look.rows = size.y / part.y;
  look.row = (item.most.y - box.maxPoint.y) / part.y;
  return UnderlayItem{item.name, box.minPoint, box.maxPoint, item.units};
}

// Renders a page for plotting. The result isn't cached because of its size. If that takes too long, tries again with
// the resolution of the screen.
std::shared_ptr<const Pixels> printedPage(WantedPage wanted, const UnderlayItem& item, double seen) {
  constexpr double mostPixels = 1e8, coarsest = 512, usual = 4096;  // limit for all pixels: more would take gigabytes
  const OdGeVector2d size = item.most - item.least;
  const double longer = std::max(size.x, size.y), shorter = std::max(std::min(size.x, size.y), longer / 100);
  const double pixels = std::clamp(seen, coarsest, std::sqrt(mostPixels * longer / shorter));
  wanted.look.thinnestLine = 1;
  wanted.look.isPrinted = true;  // printers draw no line thinner than a dot
  for (double tried : {pixels, usual}) {
    takeSize(wanted, item, std::min(tried, pixels));
    const auto picture = std::make_shared<Pixels>(wanted.width, wanted.height);
    if (wanted.file->draw(wanted.page, wanted.layersOn, *picture, wanted.look)) return inColors(picture, wanted.colors);
    if (pixels <= usual) break;
  }
  return nullptr;
}

// Draws a page on the screen. Resolutions are rounded up to fixed steps, so that zooming a little doesn't render the
// page again.
class PageOnScreen {
 public:
  PageOnScreen(OdGiWorldDraw& draw, const UnderlayItem& item, const OdGeMatrix3d& toWorld, const WantedPage& wanted,
               OdDbObjectId id)
      : draw_(draw), item_(item), toWorld_(toWorld), wanted_(wanted), id_(id) {}
  PageState show(double seen) {
    constexpr double coarsest = 64, finest = 512 * finestWhole, step = 1.4142135623730951;
    double pixels = coarsest;
    while (pixels < finest && pixels < seen) pixels *= step;
    // The picture is reduced by at most one step when drawn; lines must keep the width of a pixel.
    wanted_.look.thinnestLine = pixels > seen ? step : 1;
    PageLook& look = wanted_.look;
    const OdGeVector2d size = item_.most - item_.least;
    const auto partsOf = [&](double side) {
      constexpr double nearly = 1.001;
      int parts = 1;
      while (pixels * side / std::max(size.x, size.y) / parts > finestWhole * nearly) parts *= 2;
      return parts;
    };
    if (!draw_.region()) pixels = std::min(pixels, finestWhole);
    look.columns = partsOf(size.x);
    look.rows = partsOf(size.y);
    takeSize(wanted_, item_, pixels);
    if (look.isPart()) {
      wanted_.width = wanted_.width / look.columns;
      wanted_.height = wanted_.height / look.rows;
      region_ = draw_.region()->within(draw_.geometry().getModelToWorldTransform());
      showParts({0, 0, int(look.columns), int(look.rows)});
    } else {
      showPicture(pageToShow(wanted_, id_), {});
    }
    return state_;
  }

 private:
  struct Block {  // a rectangle of page parts
    int column = 0, row = 0, columns = 1, rows = 1;
  };
  std::array<OdGePoint3d, 4> cornersOf(const Block& block, const PageLook& look) const {
    const double width = (item_.most.x - item_.least.x) / look.columns,
                 height = (item_.most.y - item_.least.y) / look.rows;
    const OdGePoint2d low(item_.least.x + width * block.column, item_.most.y - height * (block.row + block.rows)),
        high(low.x + width * block.columns, low.y + height * block.rows);
    return {toWorld_ * OdGePoint3d(low), toWorld_ * OdGePoint3d(high.x, low.y, 0), toWorld_ * OdGePoint3d(high),
            toWorld_ * OdGePoint3d(low.x, high.y, 0)};
  }
  void note(PageState state) { state_ = std::max(state_, state); }
  void showPicture(const ShownPage& page, const PageLook& look) {
    note(page.picture ? PageState::kShown : page.isComing ? PageState::kComes : PageState::kMissing);
    if (!page.picture) return;
    const std::array<OdGePoint3d, 4> corners = cornersOf({int(look.column), int(look.row), 1, 1}, look);
    draw_.geometry().image(corners[0], corners[1] - corners[0], corners[3] - corners[0], page.picture);
  }
  void showParts(const Block& block) {
    const std::array<OdGePoint3d, 4> corners = cornersOf(block, wanted_.look);
    if (region_.pieceInSight(corners).size() < 3) return note(PageState::kComes);  // not visible
    if (block.columns > 1 || block.rows > 1) {
      Block one = block, other = block;
      if (block.columns > block.rows) {
        one.columns = other.columns = block.columns / 2;
        other.column += one.columns;
      } else {
        one.rows = other.rows = block.rows / 2;
        other.row += one.rows;
      }
      showParts(one);
      return showParts(other);
    }
    WantedPage wanted = wanted_;
    wanted.look.column = block.column;
    wanted.look.row = block.row;
    const ShownPage page = pageToShow(wanted, id_);
    if (page.picture || !page.isComing) return showPicture(page, wanted.look);
    // Until the part is ready, show the same part of the low-resolution page.
    if (!whole_) {
      wanted.look.columns = wanted.look.rows = 1;
      wanted.look.column = wanted.look.row = 0;
      takeSize(wanted, item_, finestWhole);
      whole_ = pageToShow(wanted, id_);
    }
    if (!whole_->picture) return note(PageState::kComes);
    OdGiClipBoundary clip;
    clip.toClipSpace = toWorld_.inverse();
    for (const OdGePoint3d& corner : corners) clip.points.push_back((clip.toClipSpace * corner).convert2d());
    draw_.geometry().pushClipBoundary(clip);
    showPicture(*whole_, {});
    draw_.geometry().popClipBoundary();
  }

  OdGiWorldDraw& draw_;
  const UnderlayItem& item_;
  const OdGeMatrix3d toWorld_;
  WantedPage wanted_;
  const OdDbObjectId id_;
  ViewPrism region_;
  std::optional<ShownPage> whole_;
  PageState state_ = PageState::kMissing;
};

}  // namespace

bool OdDbUnderlayReference::isFrameShown(bool isPlotted) const {
  const OdDbDatabase* drawing = database() ? database() : workingDatabase();
  OdResBuf frame;
  return drawing && drawing->headerVar(isA() == OdDbDgnReference::desc() ? L"DGNFRAME" : L"DWFFRAME", frame) &&
         frame.integer() != 0 && !(isPlotted && frame.integer() == 2);
}

PageState OdDbUnderlayReference::drawPage(OdGiWorldDraw& draw) const {
  const auto definition = open<OdDbUnderlayDefinition>(definition_);
  UnderlayItem item;
  if (!definition || !isOn() || !definition->getUnderlayItem(item)) return PageState::kMissing;
  const OdGiContext* const context = draw.context();
  const bool isPlotted = context && context->isPlotted;
  WantedPage wanted;
  wanted.file = definition->file();
  wanted.page = definition->page();
  for (const OdUnderlayLayer& layer : layers()) wanted.layersOn.push_back(layer.isOn);
  wanted.look.isForDark = context && context->isOnDark && isAdjustedToBackground();
  wanted.colors = {.contrast = contrast_ / 2, .fade = fade_, .isMonochrome = isMonochrome()};

  const double deviation = draw.deviation(kOdGiMaxDevForCurve, position_);
  constexpr double dotOnPaper = 72 / 300.0 * 50;  // pages are measured in points, and a deviation is 1/50 of one
  constexpr double dotOnScreen = 5;               // in deviations
  const OdGeVector2d size = item.most - item.least;
  const double seen =
      std::max(size.x, size.y) * std::abs(scale_.sx) / (deviation * (isPlotted ? dotOnPaper : dotOnScreen));

  OdGiGeometry& geometry = draw.geometry();
  const bool isClipped = this->isClipped() && clip_.length() > 1;
  const OdGeMatrix3d toWorld = transform();
  if (isClipped) {
    OdGiClipBoundary clip;
    clip.points = clip_;
    clip.toClipSpace = toWorld.inverse();
    clip.inverted = isClipInverted();
    geometry.pushClipBoundary(clip);
  }
  PageState state = PageState::kMissing;
  if (!isPlotted) {
    state = PageOnScreen(draw, item, toWorld, wanted, objectId()).show(seen);
  } else if (const auto part = partInSight(draw, item, toWorld, wanted.look); !part) {
    state = PageState::kComes;
  } else if (const OdGeVector2d shown = part->most - part->least;
             const auto picture =
                 printedPage(wanted, *part, seen * std::max(shown.x, shown.y) / std::max(size.x, size.y))) {
    state = PageState::kShown;
    geometry.image(toWorld * OdGePoint3d(part->least), toWorld * OdGeVector3d(shown.x, 0, 0),
                   toWorld * OdGeVector3d(0, shown.y, 0), picture);
  }
  if (isClipped) geometry.popClipBoundary();
  return state;
}

// The page size isn't known yet, so the underlay can't be drawn or measured.
bool OdDbUnderlayReference::awaitsFile() const {
  const auto definition = open<OdDbUnderlayDefinition>(definition_);
  if (!definition || !definition->isComing()) return false;
  drawWithFile(objectId());
  return true;
}

bool OdDbUnderlayReference::subWorldDraw(OdGiWorldDraw* draw) const {
  const bool isPlotted = draw->context() && draw->context()->isPlotted;
  if (const auto definition = open<OdDbUnderlayDefinition>(definition_)) definition->followFile();
  if (isOn() && !isPlotted && awaitsFile()) return true;
  const PageState state = drawPage(*draw);
  if (const auto definition = open<OdDbUnderlayDefinition>(definition_);
      state == PageState::kMissing && definition && definition->isLoaded() && isOn())
    noteMissingFile(definition->sourceFileName());
  // If the page is missing, always show the frame.
  if (state != PageState::kShown || isFrameShown(isPlotted)) {
    OdGePoint3dArray points;
    getVertices(points);
    draw->geometry().polyline(points);
  }
  return true;
}

OdResult OdDbUnderlayReference::getGeomExtents(OdGeExtents3d& extents) const {
  if (awaitsFile()) return eInvalidInput;
  OdGePoint3dArray points;
  getVertices(points);
  for (const OdGePoint3d& point : points) extents.addPoint(point);
  return eOk;
}

// Invisible frames are no boundaries and offer no object snaps.
void OdDbUnderlayReference::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  if (!isFrameShown(false)) return;
  OdGePoint3dArray points;
  getVertices(points);
  for (int i = 0; i + 1 < points.length(); ++i) {
    curves.append(std::make_unique<OdGeLineSeg3d>(points[i], points[i + 1]));
  }
}

OdResult OdDbUnderlayReference::getGripPoints(OdGePoint3dArray& points) const {
  points.append(position_);
  return eOk;
}
OdResult OdDbUnderlayReference::moveGripPointsAt(const OdArray<int>&, const OdGeVector3d& offset) {
  return transformBy(OdGeMatrix3d::translation(offset));
}

OdResult OdDbUnderlayReference::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d&, const OdGePoint3d&,
                                               const OdGeMatrix3d&, OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapInsertion && offersSnaps({&position_, 1})) points.append(position_);
  if (mode == OdDb::kSnapEnd && isFrameShown(false)) {
    OdGePoint3dArray outline;
    getVertices(outline);
    offerCorners(outline, points);
  }
  return eOk;
}

void OdDbUnderlayReference::describe(Facts& facts) const {
  if (const auto definition = open<OdDbUnderlayDefinition>(definition_)) {
    facts.append({L"file", displayedPath(definition->sourceFileName())});
    facts.append({L"page", definition->itemName()});
  }
  facts.append({L"at point", pointText(position_)});
  facts.append({L"scale", scaleText(scale_.sx / realSize())});
  facts.append({L"rotation", kvdbAngToS(rotation_)});
}

// ---- DXF groups ----

template <class Self, class Row>
void OdDbUnderlayReference::storedValues(Self& s, const Row& row) {
  row(340, s.definition_, always);
  row(10, s.position_);
  row(41, s.scale_.sx);
  row(42, s.scale_.sy);
  row(43, s.scale_.sz);
  row(50, s.rotation_, angle);
  row(210, s.normal_, readBy(unitNormal));
  row(280, s.flags_);
  row(281, s.contrast_, between(0, 100));
  row(282, s.fade_, between(0, 100));
  row(11, s.clip_);
}

OdResult OdDbUnderlayReference::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbUnderlayReference");
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbUnderlayReference::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbUnderlayReference")) return eBadDxfSequence;
  clip_.clear();
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  if (!scale_.sx || !scale_.sy || !scale_.sz) return eInvalidInput;
  const OdGePoint2dArray clip = std::exchange(clip_, {});
  return clip.length() == 1 ? eOk : setClipBoundary(clip);
}
