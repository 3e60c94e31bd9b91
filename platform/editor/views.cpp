#include "editor/views.h"

#include "core/variables.h"
#include "database/database.h"
#include "database/view_records.h"
#include "editor/coordinates.h"
#include "graphics/view.h"

static Opened<OdDbViewportTableRecord> activeRecord(OdDb::OpenMode mode) {
  OdDbDatabase* database = workingDatabase();
  return database ? open<OdDbViewportTableRecord>(database->activeViewportId(), mode) : Opened<OdDbViewportTableRecord>();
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

OdDbObjectId kvedActiveViewportId() {
  OdDbDatabase* database = workingDatabase();
  if (!database) return {};
  auto table = database->getViewportTable();
  return table ? table->getActiveViewportId() : OdDbObjectId();
}
