// The current space, layout and viewport of a drawing.
#include "database/current_layout.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/follow_up.h"
#include "database/header_variables.h"
#include "database/layout.h"
#include "database/styles/annotation_scale.h"
#include "database/styles/view_records.h"
#include "database/unrecorded.h"

OdDbObjectId OdDbDatabase::currentLayoutId() const { return state_->currentLayout; }

OdDbObjectId OdDbDatabase::getPaperSpaceId() const {
  OdDbObjectId& paper = state_->paperSpace;
  if (paper.isResident()) return paper;
  auto blocks = getBlockTable();
  const OdDbObjectId found = blocks ? blocks->getAt(L"*Paper_Space") : OdDbObjectId();
  if (!paper) paper = found;  // keeps an erased one, as undo may restore it
  return found;
}

static OdDbObjectIdArray viewportsOf(OdDbObjectId id) {
  auto layout = open<OdDbLayout>(id);
  return layout ? layout->getViewportArray() : OdDbObjectIdArray();
}

// In a layout, null stands for the layout itself, which makes the test for the current space fast.
OdDbObjectId OdDbDatabase::activeViewportId() const {
  if (state_->activeViewport.isResident()) return state_->activeViewport;
  if (tilemode()) {
    auto viewports = getViewportTable();
    return viewports ? viewports->getActiveViewportId() : OdDbObjectId();
  }
  const OdDbObjectIdArray viewports = viewportsOf(currentLayoutId());
  return viewports.isEmpty() ? OdDbObjectId() : viewports.first();
}

OdDbObjectId OdDbDatabase::currentSpaceId() const {
  return tilemode() || state_->activeViewport.isResident() ? getModelSpaceId() : getPaperSpaceId();
}

// Null for the layout's own viewport, which files store like any other.
static OdDbObjectId innerViewport(OdDbObjectId layout, OdDbObjectId id) {
  return viewportsOf(layout).find(id) > 0 ? id : OdDbObjectId();
}

// The viewport may have shown something else while it was current, so it has to be updated for the layout.
static void leave(OdDbObjectId viewport) {
  if (viewport.isResident()) followUpLater(viewport);
}

void OdDbDatabase::setActiveViewport(OdDbObjectId id) {
  const ViewSwitch look(*this, L"CVPORT");
  leave(state_->activeViewport);
  if (!tilemode()) id = innerViewport(currentLayoutId(), id);
  state_->setPlace(state_->activeViewport, id, L"CVPORT");
  if (auto layout = open<OdDbLayout>(currentLayoutId(), OdDb::kForWrite)) layout->setActiveViewportId(id);
  showCurrentScale(*this);
}

int OdDbDatabase::activeViewportNumber() const {
  const OdDbObjectId active = activeViewportId();
  if (auto viewport = open<OdDbViewportTableRecord>(active)) return viewport->number();
  return std::max(0, viewportsOf(currentLayoutId()).find(active)) + 1;
}

OdResult OdDbDatabase::setActiveViewportNumber(int number) {
  if (number == activeViewportNumber()) return eOk;
  if (tilemode()) {
    auto viewports = getViewportTable();
    if (!viewports) return eOutOfRange;
    for (OdDbObjectId id : viewports->newIterator()) {
      auto viewport = open<OdDbViewportTableRecord>(id);
      if (equalNoCase(viewport->getName(), L"*Active") && viewport->number() == number) {
        setActiveViewport(id);
        return eOk;
      }
    }
    return eOutOfRange;
  }
  const OdDbObjectIdArray viewports = viewportsOf(currentLayoutId());
  if (number < 1 || number > viewports.length()) return eOutOfRange;
  setActiveViewport(viewports[number - 1]);
  return eOk;
}

// The block of the current layout is "*Paper_Space", so the names of the old and new one are swapped.
static OdResult exchangeNames(OdDbObjectId leaving, OdDbObjectId coming) {
  auto old = open<OdDbBlockTableRecord>(leaving, OdDb::kForWrite);
  auto now = open<OdDbBlockTableRecord>(coming, OdDb::kForWrite);
  if (!now) return now.status();
  if (!old) return now->setName(L"*Paper_Space");
  const OdString name = now->getName();
  if (OdResult result = now->setName(L"?")) return result;  // temporary name, which can't occur in files
  old->setName(name);
  return now->setName(L"*Paper_Space");
}

OdResult setLastLayout(OdDbDatabase& drawing, OdDbObjectId id) {
  auto layout = open<OdDbLayout>(id);
  if (!layout) return layout.status();
  const OdDbObjectId block = layout->getBlockTableRecordId(), shown = drawing.getPaperSpaceId();
  if (block == shown) return eOk;
  if (const auto leaving = open<OdDbBlockTableRecord>(shown)) {
    if (auto sheet = open<OdDbLayout>(leaving->getLayoutId(), OdDb::kForWrite)) sheet->loadFromHeader();
  }
  if (OdResult result = exchangeNames(shown, block)) return result;
  drawing.state().setPlace(drawing.state().paperSpace, block, L"CTAB");
  layout->saveToHeader();
  return eOk;
}

OdResult OdDbDatabase::setCurrentLayout(OdDbObjectId id) {
  auto layout = open<OdDbLayout>(id);
  if (!layout) return layout.status();
  if (id == currentLayoutId()) return eOk;
  const ViewSwitch look(*this, L"CTAB");
  const bool isModel = layout->getBlockTableRecordId() == getModelSpaceId();
  if (!isModel) {
    if (OdResult result = setLastLayout(*this, id)) return result;
  }
  leave(state_->activeViewport);
  state_->setPlace(state_->currentLayout, id, L"CTAB");
  OdDbObjectId viewport = layout->activeViewportId();
  if (!isModel) viewport = innerViewport(id, viewport);
  if (isModel && !getViewportTable()->has(viewport)) viewport = {};
  state_->setPlace(state_->activeViewport, viewport, L"CVPORT");
  state_->setHeader(findHeaderVariable(L"TILEMODE"), int64_t(isModel));
  showCurrentScale(*this);
  return eOk;
}

OdResult OdDbDatabase::setTilemode(bool model) {
  if (model == tilemode()) return eOk;
  auto block = open<OdDbBlockTableRecord>(model ? getModelSpaceId() : getPaperSpaceId());
  return block ? setCurrentLayout(block->getLayoutId()) : block.status();
}
