#include "plot/layout_manager.h"

#include "core/variables.h"
#include "database/block_record.h"
#include "database/current_layout.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/group.h"
#include "database/id_mapping.h"
#include "database/layout.h"
#include "database/symbol_names.h"
#include "database/transactions.h"
#include "database/unrecorded.h"
#include "editor/current_ucs.h"
#include "editor/upcalls.h"
#include "entities/spatial_index.h"
#include "entities/viewport.h"
#include "plot/page_output.h"
#include "services/default_scales.h"
#include "tables/text_fields.h"
#include "windows/screen.h"

KvApLayoutManager* layoutManager() {
  static auto* manager = new KvApLayoutManager;
  return manager;
}

static OdDbDatabase* orCurrent(OdDbDatabase* drawing) { return drawing ? drawing : workingDatabase(); }

OdDbObjectId KvApLayoutManager::findLayout(const OdString& name, OdDbDatabase* drawing) const {
  drawing = orCurrent(drawing);
  return drawing ? drawing->getLayoutDictionary()->getAt(name) : OdDbObjectId();
}

OdString KvApLayoutManager::activeLayoutName(bool allowModel, OdDbDatabase* drawing) const {
  drawing = orCurrent(drawing);
  if (!drawing) return {};
  OdDbObjectId id = drawing->currentLayoutId();
  if (drawing->tilemode() && !allowModel) id = open<OdDbBlockTableRecord>(drawing->getPaperSpaceId())->getLayoutId();
  auto layout = open<OdDbLayout>(id);
  return layout ? layout->getLayoutName() : OdString();
}

OdString KvApLayoutManager::nextDefaultName(OdDbDatabase* drawing) const {
  OdString name;
  for (int i = 1; findLayout(name = formatText(L"Layout%d", i), drawing); ++i) {
  }
  return name;
}

// ---- The current layout ----

// Other programs leave the limits of layouts that were never shown in another unit than the paper, or without a size.
static void choosePaper(OdDbLayout& layout) {
  OdDbPlotSettings::Settings settings = layout.settings();
  OdDbLayout::Space space = layout.space();
  const auto isPaper = [&] {
    constexpr double least = 100, most = 5000;  // millimetres
    const OdGeVector2d size = (space.limitsMax - space.limitsMin) / layout.unitsPerMillimetre();
    return std::min(size.x, size.y) >= least && std::max(size.x, size.y) <= most;
  };
  if (settings.paperWidth > 0 || isPaper()) return;
  settings.paperUnits = settings.paperUnits == 0;
  layout.setSettings(settings);
  if (isPaper()) return;
  settings.paperUnits = settings.scaleNumerator = settings.scaleDenominator = 1;
  layout.setSettings(settings);
  space.limitsMin = OdDbLayout::Space().limitsMin;
  space.limitsMax = OdDbLayout::Space().limitsMax;
  layout.setSpace(space);
  if (layout.getBlockTableRecordId() == layout.database()->getPaperSpaceId()) layout.saveToHeader();
}

// Adds a viewport that shows the whole model, with a small margin to the edges of the paper. A layout that has contents
// already keeps them as they are.
static void addFirstViewport(OdDbLayout& layout) {
  const auto block = open<OdDbBlockTableRecord>(layout.getBlockTableRecordId(), OdDb::kForWrite);
  if (!block || block->entityCount() != 1) return;
  const OdGeExtents2d paper = paperOf(layout);
  const OdGeVector2d size = paper.maxPoint - paper.minPoint;
  const double margin = 0.05;
  auto viewport = std::make_unique<OdDbViewport>();
  viewport->setCenterPoint(lerp(paper.minPoint, paper.maxPoint, 0.5));
  viewport->setWidth(size.x * (1 - 2 * margin));
  viewport->setHeight(size.y * (1 - 2 * margin));
  const OdGeExtents3d extents = thawedExtentsOf(layout.database()->getModelSpaceId());
  if (extents.isValid()) {
    const OdGePoint3d low = extents.minPoint, high = extents.maxPoint;
    const double height = std::max(high.y - low.y, (high.x - low.x) * viewport->height() / viewport->width());
    viewport->setViewCenter({(low.x + high.x) / 2, (low.y + high.y) / 2});
    if (height > 0) viewport->setViewHeight(height * 1.05);
  }
  viewport->setOn();
  viewport->setDatabaseDefaults(layout.database());
  block->appendOdDbEntity(std::move(viewport));
}

// Zooms to the paper, so that it fits into the window.
static void showPaper(const OdDbLayout& layout) {
  const OdDbObjectIdArray viewports = layout.getViewportArray();
  const auto sheet =
      open<OdDbViewport>(viewports.isEmpty() ? OdDbObjectId() : viewports.first(), OdDb::kForWrite, kOpenOnLockedLayer);
  if (!sheet) return;
  const OdGePoint3d window = pointVariable(L"SCREENSIZE");
  const bool isKnown = screen() && window.x > 0 && window.y > 0;
  const OdGeExtents2d paper = paperOf(layout);
  const OdGeVector2d size = (paper.maxPoint - paper.minPoint) * 1.1;
  sheet->setViewCenter(lerp(paper.minPoint, paper.maxPoint, 0.5));
  sheet->setViewHeight(std::max(size.y, isKnown ? size.x * window.y / window.x : 0));
}

OdResult KvApLayoutManager::setCurrentLayout(OdDbObjectId id) {
  auto layout = open<OdDbLayout>(id, OdDb::kForWrite);
  if (!layout) return layout.status();
  OdDbDatabase& drawing = *layout->database();
  const ViewSwitch look(drawing, L"CTAB");
  const bool isSheet = layout->getBlockTableRecordId() != drawing.getModelSpaceId();
  if (isSheet) {
    // Other programs create a layout's own viewport when it is first shown.
    const bool isNew = !layout->wasShown() || layout->getViewportArray().isEmpty();
    if (!layout->wasShown()) choosePaper(*layout);
    addPaperSpaceViewport(layout->getBlockTableRecordId());
    if (isNew && makesViewports_) addFirstViewport(*layout);
    if (isNew) showPaper(*layout);
    layout->setShown(true);
  }
  const OdDbObjectId block = layout->getBlockTableRecordId();
  layout.close();
  const bool isOther = id != drawing.currentLayoutId();
  const OdResult result = drawing.setCurrentLayout(id);
  if (result == eOk && isOther && &drawing == workingDatabase()) takeUcsOfViewport();
  if (result == eOk && isOther) updateFieldsOfLayout(drawing, block, kWhenRegenerated);
  return result;
}

OdResult KvApLayoutManager::setCurrentLayout(const OdString& name, OdDbDatabase* drawing) {
  const OdDbObjectId id = findLayout(name, drawing);
  return id ? setCurrentLayout(id) : eKeyNotFound;
}

OdResult showLayout(OdDbObjectId layout) { return layoutManager()->setCurrentLayout(layout); }

// ---- Creating and deleting ----

static bool isModel(const OdString& name) { return equalNoCase(name, L"Model"); }

static OdResult addLayout(OdDbDatabase& drawing, const OdString& name, OdDbObjectId& layoutId, OdDbObjectId& blockId) {
  if (!isValidSymbolName(name)) return eInvalidInput;
  auto layouts = drawing.getLayoutDictionary(OdDb::kForWrite);
  if (layouts->has(name)) return eDuplicateKey;
  auto blocks = drawing.getBlockTable(OdDb::kForWrite);
  OdString blockName = L"*Paper_Space";
  for (int i = 0; blocks->has(blockName); ++i) blockName = formatText(L"*Paper_Space%d", i);
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(blockName);
  auto block = blocks->add(std::move(record));
  int last = 0;
  for (const auto& [key, id] : layouts->entries()) {
    if (auto other = open<OdDbLayout>(id)) last = std::max(last, other->getTabOrder());
  }
  auto layout = layouts->setAt(name, std::make_unique<OdDbLayout>());
  if (!block || !layout) return eInvalidInput;
  layout->setTabOrder(last + 1);
  layout->setShown(false);
  layout->setBlockTableRecordId(block->objectId());
  block->setLayoutId(layout->objectId());
  changeLayoutUnit(*layout, drawing.measurement() ? OdDb::kUnitsMillimeters : OdDb::kUnitsInches);
  layoutId = layout->objectId();
  blockId = block->objectId();
  return eOk;
}

OdResult KvApLayoutManager::createLayout(const OdString& name, OdDbObjectId& layout, OdDbObjectId& block,
                                         OdDbDatabase* drawing) {
  layout = block = {};
  drawing = orCurrent(drawing);
  if (!drawing) return eNoDatabase;
  if (OdResult result = addLayout(*drawing, name, layout, block)) return result;
  addPaperSpaceViewport(block);
  return eOk;
}

OdResult KvApLayoutManager::copyLayout(const OdString& name, const OdString& newName, OdDbDatabase* drawing) {
  drawing = orCurrent(drawing);
  auto source = open<OdDbLayout>(findLayout(name, drawing));
  if (!source) return eKeyNotFound;
  if (isModel(name)) return eNotApplicable;
  Transaction transaction(drawing);
  OdDbObjectId layoutId, blockId;
  if (OdResult result = addLayout(*drawing, newName, layoutId, blockId)) return result;
  OdDbObjectIdArray entities;
  const auto sheet = open<OdDbBlockTableRecord>(source->getBlockTableRecordId());
  for (OdDbObjectId id : sheet->newIterator()) entities.push_back(id);
  OdDbIdMapping mapping;
  if (OdResult result = drawing->deepCloneObjects(entities, blockId, mapping)) return result;
  copyGroups(mapping, drawing);
  if (const auto order = sheet->getSortentsTable()) {
    std::vector<OdDbObjectId> copies;
    for (OdDbObjectId id : order->getFullDrawOrder()) copies.push_back(mapping.find(id));
    open<OdDbBlockTableRecord>(blockId, OdDb::kForWrite)->getSortentsTable(OdDb::kForWrite, true)->setDrawOrder(copies);
  }
  auto layout = open<OdDbLayout>(layoutId, OdDb::kForWrite);
  layout->setSettings(source->settings());
  layout->setSpace(source->space());
  layout->setShown(source->wasShown());
  transaction.end();
  return eOk;
}

OdResult KvApLayoutManager::renameLayout(const OdString& name, const OdString& newName, OdDbDatabase* drawing) {
  auto layout = open<OdDbLayout>(findLayout(name, drawing), OdDb::kForWrite);
  if (!layout) return eKeyNotFound;
  if (isModel(name)) return eNotApplicable;
  return isValidSymbolName(newName) ? layout->setLayoutName(newName) : eInvalidInput;
}

OdResult KvApLayoutManager::deleteLayout(const OdString& name, OdDbDatabase* drawing) {
  drawing = orCurrent(drawing);
  auto layout = open<OdDbLayout>(findLayout(name, drawing), OdDb::kForWrite);
  if (!layout) return eKeyNotFound;
  if (isModel(name)) return eNotApplicable;
  if (drawing->currentLayoutId() == layout->objectId()) drawing->setTilemode(true);
  const OdDbObjectId block = layout->getBlockTableRecordId();
  layout->erase();
  if (block == drawing->getPaperSpaceId()) {  // make another layout the current one
    OdDbObjectId next, madeBlock;
    for (const auto& [key, id] : drawing->getLayoutDictionary()->entries())
      if (next.isNull() && !isModel(key)) next = id;
    if (next.isNull()) {
      if (OdResult result = createLayout(L"Layout1", next, madeBlock, drawing)) return result;
    }
    if (OdResult result = setLastLayout(*drawing, next)) return result;
  }
  if (auto record = open<OdDbBlockTableRecord>(block, OdDb::kForWrite)) record->erase();
  return eOk;
}
