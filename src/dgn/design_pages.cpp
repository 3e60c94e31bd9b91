#include "dgn/design_pages.h"

#include "blocks/block_reference.h"
#include "blocks/spatial_filter.h"
#include "core/path.h"
#include "core/units.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "database/symbol_tables.h"
#include "dgn/convert.h"
#include "entities/picture.h"
#include "entities/spatial_index.h"
#include "graphics/canvas.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"

namespace {

// Converted once, in master units, and drawn as large as it is wanted.
class DesignPages final : public PageFile {
 public:
  static std::shared_ptr<const DesignPages> read(const OdString& path);
  bool draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, PageLook look) const override;

 private:
  std::unique_ptr<OdDbDatabase> drawing_;
  OdDbObjectIdArray layerIds_;
};

std::shared_ptr<const DesignPages> DesignPages::read(const OdString& path) {
  DesignFile file;
  DgnLeftOut leftOut;
  if (file.read(path) != DesignFile::kRead) return nullptr;
  auto pages = std::make_shared<DesignPages>();
  pages->drawing_ = drawingFromDgn(file, {}, nullptr, leftOut);
  if (!pages->drawing_) return nullptr;
  const OdDbDatabase& drawing = *pages->drawing_;
  const OdGeExtents3d box = extentsOf(drawing.getModelSpaceId());
  UnderlayItem page{L"Model", {}, {1, 1}, drawing.insunits()};
  if (box.isValid()) {
    page.least = box.minPoint.convert2d(), page.most = box.maxPoint.convert2d();
    const OdGeVector2d size = page.most - page.least;
    const double longer = std::max(size.x, size.y),
                 around = longer > 0 ? longer / 200 : 0.5;  // so that no border is cut
    page.least -= OdGeVector2d(around, around), page.most += OdGeVector2d(around, around);
  }
  pages->pages_ = {page};
  for (OdDbObjectId id : drawing.getSymbolTable(drawing.getLayerTableId())->newIterator()) {
    if (id == drawing.getLayerZeroId()) continue;
    pages->layerIds_.append(id);
    pages->layers_.push_back({open<OdDbLayerTableRecord>(id)->getName()});
  }
  return pages;
}

bool DesignPages::draw(int, const std::vector<bool>& layersOn, Pixels& pixels, PageLook look) const {
  for (size_t i = 0; i < layerIds_.size(); ++i) {
    open<OdDbLayerTableRecord>(layerIds_[i], OdDb::kForWrite)->setIsOff(i < layersOn.size() && !layersOn[i]);
  }
  const UnderlayItem& page = pages_[0];
  OdGsView view;
  view.setSize(pixels.width, pixels.height);
  const OdGeVector2d size((page.most.x - page.least.x) / look.columns, (page.most.y - page.least.y) / look.rows);
  const OdGePoint2d corner(page.least.x + size.x * look.column, page.most.y - size.y * look.row);
  const OdGePoint2d other(corner.x + size.x * pixels.width / (pixels.width - look.overlap()),
                          corner.y - size.y * pixels.height / (pixels.height - look.overlap()));
  view.zoomExtents(OdGePoint3d(corner.x, other.y, 0), OdGePoint3d(other.x, corner.y, 0), 1);
  PictureOptions options;
  options.background = look.isForDark ? 0xFF000000 : 0xFFFFFFFF;
  if (look.thinnestLine > 0) options.thinnestLine = look.thinnestLine;
  if (look.isPrinted) options.lineWeights = true, options.pixelsPerMillimetre = 300 / 25.4;
  Canvas canvas(pixels);
  drawBlock(canvas, view, drawing_->getModelSpaceId(), options);
  return canvas.finish();
}

// Those that are open already are shared.
std::shared_ptr<const PageFile> openPages(const OdString& path) {
  struct Known {
    std::weak_ptr<const DesignPages> file;
    FileStatus status;  // when it was read
  };
  static auto& files = *new std::map<OdString, Known>;
  FileStatus status;
  if (!fileStatus(path, status) || status.isFolder) return nullptr;
  Known& known = files[path];
  const bool isSame = known.status.modified == status.modified && known.status.size == status.size;
  if (auto file = known.file.lock(); file && isSame) return file;
  const auto file = DesignPages::read(path);
  known = {file, status};
  return file;
}

[[maybe_unused]] const bool isInstalled = (openDesignFile = openPages);

}  // namespace

double designUnitsHere(const DesignFile& file, bool masterUnits) {
  const int unit = dgnUnit(masterUnits ? file.masterUnit : file.subUnit);
  return (unit ? kvedGetUnitsConversion(unit) : 1) * (masterUnits ? 1 : file.subsPerMaster);
}

// The block shows what the underlay showed.
static void clipLike(const OdDbUnderlayReference& underlay, OdDbBlockReference& reference) {
  OdGePoint2dArray outline = underlay.clipBoundary();
  if (outline.isEmpty()) return;
  if (outline.size() == 2) {
    const OdGePoint2d one = outline[0], other = outline[1];
    outline = {one, {other.x, one.y}, other, {one.x, other.y}};
  }
  OdDbSpatialFilter::Definition clip;
  clip.normal = underlay.normal(), clip.origin = underlay.position();
  const OdGeMatrix3d toWorld =
      OdGeMatrix3d::translation(clip.origin.asVector()) * OdGeMatrix3d::planeToWorld(clip.normal);
  clip.worldToClip = toWorld.inverse(), clip.worldToBlock = reference.blockTransform().inverse();
  for (const OdGePoint2d& corner : outline)
    clip.points.append((clip.worldToClip * underlay.transform() * OdGePoint3d(corner)).convert2d());
  auto filter = std::make_unique<OdDbSpatialFilter>();
  filter->setDefinition(clip, underlay.isClipped());
  filter->setFilterInverted(underlay.isClipInverted());
  setSpatialFilter(reference, std::move(filter));
}

OdResult bindDesignUnderlay(OdDbObjectId id, const OdString& name) {
  OdDbDatabase& drawing = *id.database();
  OdString path;
  if (const auto definition = open<OdDbUnderlayDefinition>(id)) path = definition->foundFile();
  if (drawing.getBlockTable()->has(name)) return eDuplicateKey;
  DgnLeftOut leftOut;
  const auto source = drawingFromDgn(path, {}, nullptr, leftOut);
  OdDbObjectId block;
  if (!source) return eInvalidInput;
  if (const OdResult result = drawing.insert(block, name, *source)) return result;
  OdDbObjectIdArray underlays;
  for (OdDbObjectId owner : drawing.getBlockTable()->newIterator()) {
    for (OdDbObjectId entity : open<OdDbBlockTableRecord>(owner)->newIterator()) {
      const auto underlay = open<OdDbUnderlayReference>(entity);
      if (underlay && underlay->definitionId() == id) underlays.append(entity);
    }
  }
  for (OdDbObjectId entity : underlays) {
    const auto underlay = open<OdDbUnderlayReference>(entity, OdDb::kForWrite, kOpenOnLockedLayer);
    auto reference = std::make_unique<OdDbBlockReference>(underlay->position(), block);
    reference->setPropertiesFrom(underlay.get());
    reference->setNormal(underlay->normal()), reference->setPosition(underlay->position());
    reference->setRotation(underlay->rotation()), reference->setScaleFactors(underlay->scaleFactors());
    const auto made =
        open<OdDbBlockTableRecord>(underlay->ownerId(), OdDb::kForWrite)->appendOdDbEntity(std::move(reference));
    clipLike(*underlay, *made);
    underlay->erase();
  }
  return open<OdDbObject>(id, OdDb::kForWrite)->erase();
}
