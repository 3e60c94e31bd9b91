#include "editor/views.h"

#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/view_records.h"
#include "editor/coordinates.h"
#include "graphics/view.h"

static Opened<OdDbViewportTableRecord> activeRecord(OdDb::OpenMode mode) {
  OdDbDatabase* database = workingDatabase();
  return database ? open<OdDbViewportTableRecord>(database->activeViewportId(), mode)
                  : Opened<OdDbViewportTableRecord>();
}

OdGePoint2d screenSize() { return {1024, 768}; }

ViewState currentView() {
  ViewState state;
  if (auto record = activeRecord(OdDb::kForRead)) {
    const auto& view = record->view();
    state = {view.target, view.direction, view.center, view.height, view.width, view.twist, view.lensLength};
  }
  if (state.height <= 0) state.height = 1;
  if (state.direction.isZeroLength()) state.direction = OdGeVector3d::kZAxis;
  return state;
}

HostStatus setCurrentView(const ViewState& state) {
  auto record = activeRecord(OdDb::kForWrite);
  if (!record) return RTERROR;
  auto view = record->view();
  view.target = state.target, view.direction = state.direction, view.center = state.center;
  view.height = state.height, view.width = state.width, view.twist = state.twist, view.lensLength = state.lensLength;
  record->setView(view);
  return RTNORM;
}

OdGsView currentGsView() {
  const ViewState state = currentView();
  const OdGePoint2d size = screenSize();
  OdGsView view;
  view.setSize(int(size.x), int(size.y));
  view.setView(state.target, state.direction, state.twist, state.center, state.height);
  return view;
}

OdResult kvedSetCurrentView(const OdDbViewTableRecord* view, OdDbViewport*) {
  auto record = activeRecord(OdDb::kForWrite);
  if (!view || !record) return eInvalidInput;
  record->setView(view->view());
  return eOk;
}

// The viewports of the current tab in order; on a sheet the first is the sheet itself.
static OdDbObjectIdArray viewports() {
  OdDbObjectIdArray ids;
  OdDbDatabase* database = workingDatabase();
  if (!database) return ids;
  if (database->tilemode()) {
    for (OdDbObjectId id : database->getViewportTable()->newIterator()) {
      auto record = open<OdDbViewportTableRecord>(id);
      if (record && equalNoCase(record->getName(), L"*Active")) ids.append(id);
    }
    return ids;
  }
  auto sheet = open<OdDbBlockTableRecord>(database->getPaperSpaceId());
  for (OdDbObjectId id : sheet->newIterator()) {
    if (id.objectClass()->dxfName() == L"VIEWPORT") ids.append(id);
  }
  return ids;
}
static int firstNumber() { return workingDatabase() && workingDatabase()->tilemode() ? 2 : 1; }

OdDbObjectId kvedViewportIdFromNumber(int number) {
  const OdDbObjectIdArray ids = viewports();
  const int i = number - firstNumber();
  return i >= 0 && i < ids.length() ? ids[size_t(i)] : OdDbObjectId();
}
HostStatus kvedSetCurrentVPort(int number) {
  const OdDbObjectId id = kvedViewportIdFromNumber(number);
  if (!id) return RTERROR;
  workingDatabase()->setActiveViewport(id);
  return RTNORM;
}
static int currentNumber() {
  OdDbDatabase* database = workingDatabase();
  return database ? std::max(0, viewports().find(database->activeViewportId())) + firstNumber() : 1;
}
HostStatus kvedMspace() {
  const bool sheet = workingDatabase() && !workingDatabase()->tilemode();
  return sheet && currentNumber() == 1 ? kvedSetCurrentVPort(2) : sheet ? RTNORM : RTERROR;
}
HostStatus kvedPspace() {
  const bool sheet = workingDatabase() && !workingDatabase()->tilemode();
  return sheet ? kvedSetCurrentVPort(1) : RTERROR;
}
OdDbObjectId kvedGetCurViewportObjectId() {
  OdDbDatabase* database = workingDatabase();
  return database && !database->tilemode() ? database->activeViewportId() : OdDbObjectId();
}
OdDbObjectId kvdbGetBeditBlockTableRecord() { return {}; }

OdDbObjectId kvedActiveViewportId() {
  OdDbDatabase* database = workingDatabase();
  if (!database) return {};
  auto table = database->getViewportTable();
  return table ? table->getActiveViewportId() : OdDbObjectId();
}

// It comes first among the viewports of its sheet.
bool isSheetViewport(OdDbObjectId id) {
  if (id.isErased() || !id.objectClass() || id.objectClass()->dxfName() != L"VIEWPORT") return false;
  auto viewport = open<OdDbObject>(id);
  auto sheet = viewport ? open<OdDbBlockTableRecord>(viewport->ownerId()) : Opened<OdDbBlockTableRecord>();
  if (!sheet) return false;
  for (OdDbObjectId other : sheet->newIterator(true, false)) {
    if (other.objectClass() == id.objectClass()) return other == id;
  }
  return false;
}
