/*
 * Changes the current UCS of the working database and keeps the active viewport, the following
 * views and the "UCS Previous" history in step with it. The three setters go through change(),
 * which applies the UCS, stores it in the viewport, turns the views and then records the old one.
 * Restoring takes the last entry off the history instead of adding one. TemporaryUcs bypasses both
 * viewport and history. Model space and sheets have separate histories in the session of the
 * document.
 */
#include "editor/current_ucs.h"

#include "core/translation.h"
#include "database/styles/shown_view.h"
#include "database/undoable_state.h"
#include "database/unrecorded.h"
#include "editor/active_viewport.h"
#include "editor/current_space.h"
#include "editor/prompt.h"
#include "editor/refusal.h"
#include "editor/session.h"
#include "editor/views.h"

namespace {

constexpr size_t longestHistory = 10;

using History = std::vector<EditorSession::KeptUcs>;

// The index is 0 in model space and 1 on a sheet, so stepping back never mixes the two.
History& history() { return session().ucsHistory[!lmutads::isModelSpace()]; }

// Holds a copy of the history as it was on construction, so it must be created before the history
// is modified. Swapping exchanges the two states, which lets the same call serve both undo and
// redo.
class HistoryChange final : public LoggedChange {
 public:
  explicit HistoryChange(History& history) : history_(history), other_(history) {}
  void swap() override { history_.swap(other_); }

 private:
  History& history_;
  History other_;
};

EditorSession::KeptUcs current() { return {kvedGetCurrentUCS(), currentUcsId(), int(currentUcsView())}; }

// False if the named UCS has been redefined or deleted since.
bool isStillSaved(const EditorSession::KeptUcs& ucs) {
  const auto saved = open<OdDbUCSTableRecord>(ucs.saved);
  return saved && OdGeMatrix3d::coordSystem(saved->origin(), saved->xAxis(), saved->yAxis(),
                                            saved->xAxis().crossProduct(saved->yAxis())) == ucs.system;
}

OdResult set(OdDbDatabase& database, const EditorSession::KeptUcs& ucs) {
  const OdGeMatrix3d& system = ucs.system;
  // Y is computed anew, so skewed or scaled axes become perpendicular unit vectors. Columns
  // (2,0,0) and (1,1,0) give X (1,0,0), Z (0,0,1) and Y (0,1,0). Parallel axes have a zero cross
  // product and are rejected before the database is touched.
  const OdGeVector3d x = system.column(0).normal(), z = x.crossProduct(system.column(1)).normal();
  if (z.isZeroLength()) return eInvalidInput;
  if (OdResult result = database.setCurrentUCS(system.origin(), x, z.crossProduct(x))) return result;
  // An old entry gets its name back only if the named UCS still has the same axes and origin.
  // Otherwise the axes are restored without it.
  if (isStillSaved(ucs)) database.setHeaderId(ucsVariable(L"UCSNAME"), ucs.saved);
  if (ucs.view) database.setHeaderVar(ucsVariable(L"UCSORTHOVIEW"), {RTSHORT, ucs.view});
  return eOk;
}

void keepInViewport() {
  const EditorSession::KeptUcs ucs = current();
  withActiveViewport(OdDb::kForWrite, [&](auto& viewport) {
    auto view = viewport.view();
    view.ucsOrigin = ucs.system.origin();
    view.ucsXAxis = ucs.system.column(0);
    view.ucsYAxis = ucs.system.column(1);
    view.ucsView = OdDb::OrthographicView(ucs.view);
    view.ucsId = ucs.saved;
    viewport.setView(view);
  });
}

// UCSFOLLOW: viewports switch to the plan view of a new UCS. A viewport without its own UCS (UCSVP 0) follows that of
// the active one.
void followWithViews(OdDbObjectId active) {
  if (!lmutads::isModelSpace()) return;
  const OdGeMatrix3d ucs = kvedGetCurrentUCS();
  for (OdDbObjectId id : viewportsOnScreen()) {
    const auto sheetViewport = open<OdDbViewport>(id);
    // Sheet viewports that hold their view keep it even if UCSFOLLOW is on.
    if (sheetViewport && (sheetViewport->isPaperSpaceViewport() || sheetViewport->holdsView())) continue;
    // Settings are read first, so that only viewports that really follow are opened for writing.
    bool follows = false;
    withViewport(id, OdDb::kForRead, [&](const auto& viewport) {
      follows = viewport.settings().ucsFollows && (id == active || !viewport.settings().ucsPerViewport);
    });
    if (follows)
      withViewport(id, OdDb::kForWrite, [&](auto& viewport) { viewport.setView(planOf(viewport.view(), ucs)); });
  }
}

template <class Change>
HostStatus change(Change apply) {
  OdDbDatabase* database = workingDatabase();
  if (!database) return RTERROR;
  // Must be read before apply, since afterwards the old UCS is no longer available for the
  // history.
  const EditorSession::KeptUcs old = current();
  const OdResult result = apply(*database);
  if (result == eOutOfRange) refuse(Text{0, L"\nThe coordinate system is too far from the origin."});
  if (result != eOk) return RTERROR;
  // Comes before the comparison because the name or orthographic side can change while the axes
  // stay the same. That change has to reach the viewport too, but it turns no view and adds no
  // history entry.
  keepInViewport();
  if (old.system == kvedGetCurrentUCS()) return RTNORM;
  followWithViews(database->activeViewportId());
  addUndoEntry(*database, std::make_unique<HistoryChange>(history()));
  history().push_back(old);
  // Drops the oldest entry: the eleventh push leaves entries 2 to 11.
  if (history().size() > longestHistory) history().erase(history().begin());
  return RTNORM;
}

}  // namespace

OdString ucsVariable(const wchar_t* name) { return lmutads::isModelSpace() ? OdString(name) : L"P" + OdString(name); }

OdDbObjectId currentUcsId() {
  const OdDbDatabase* database = workingDatabase();
  return database ? database->headerId(ucsVariable(L"UCSNAME")) : OdDbObjectId();
}

OdDb::OrthographicView currentUcsView() {
  const OdDbDatabase* database = workingDatabase();
  OdDb::OrthographicView view = OdDb::kNonOrthoView;
  if (database) lmutads::isModelSpace() ? database->isUcsOrthographic(view) : database->isPucsOrthographic(view);
  return view;
}

HostStatus kvedSetCurrentUCS(const OdGeMatrix3d& ucs) {
  // The null id and view 0 make set() write neither a name nor an orthographic side.
  return change([&](OdDbDatabase& database) { return set(database, {ucs, {}, 0}); });
}
HostStatus kvedSetCurrentUCS(OdDbObjectId saved) {
  return change([&](OdDbDatabase& database) { return database.setCurrentUCS(saved); });
}
HostStatus kvedSetCurrentUCS(OdDb::OrthographicView view) {
  return change([&](OdDbDatabase& database) { return database.setCurrentUCS(view); });
}

HostStatus kvedGetPreviesUCS(OdGeMatrix3d& ucs) {
  if (history().empty()) return RTERROR;
  ucs = history().back().system;
  return RTNORM;
}
HostStatus kvedRestorePreviousUCS() {
  OdDbDatabase* database = workingDatabase();
  // A failed set() leaves the history as it was. The entry is passed by reference, so it may be
  // removed only afterwards.
  if (!database || history().empty() || set(*database, history().back()) != eOk) return RTERROR;
  addUndoEntry(*database, std::make_unique<HistoryChange>(history()));
  // The UCS being left isn't recorded, so repeated calls go further back: with A and B in the
  // history and C current, the first call gives B and the second A.
  history().pop_back();
  keepInViewport();
  followWithViews(database->activeViewportId());
  return RTNORM;
}

// Databases with a temporary UCS, one entry per living guard, so that nested guards on the same
// drawing are counted.
static std::multiset<const OdDbDatabase*> withTemporaryUcs;

TemporaryUcs::TemporaryUcs(const OdGeMatrix3d& ucs)
    : old_(kvedGetCurrentUCS()), oldName_(currentUcsId()), oldView_(currentUcsView()), database_(workingDatabase()) {
  // A null database_ marks failure: the guard then tests false and its destructor does nothing.
  if (database_ && set(*database_, {ucs, {}, 0}) != eOk) database_ = nullptr;
  if (!database_) return;
  viewport_ = database_->activeViewportId();
  withTemporaryUcs.insert(database_);
}
TemporaryUcs::~TemporaryUcs() {
  if (!database_) return;
  // Erases a single entry; erasing by value would also remove those of outer guards. It has to
  // happen before takeUcsOfViewport, which returns at once while the database is listed.
  withTemporaryUcs.erase(withTemporaryUcs.find(database_));
  set(*database_, {old_, oldName_, oldView_});
  // The old UCS is already set here, so a viewport without its own UCS takes that one over.
  if (database_->activeViewportId() != viewport_) takeUcsOfViewport();
}

OdGeMatrix3d ucsOf(const ViewValues& view) {
  return OdGeMatrix3d::coordSystem(view.ucsOrigin, view.ucsXAxis, view.ucsYAxis,
                                   view.ucsXAxis.crossProduct(view.ucsYAxis));
}

ViewValues planOf(ViewValues view, const OdGeMatrix3d& ucs) {
  // Taken before the direction changes, so that the same point can be centred again below.
  const OdGePoint3d middle = shownView(view, 1, 1).target();
  view.direction = ucs.column(2);
  // The twist turns the UCS X axis to point right on the screen. For a UCS turned 30 degrees
  // counterclockwise about the world Z axis it is 330 degrees.
  view.twist = ucs.column(0).angleTo(view.direction.perpVector(), view.direction);
  view.perspective = view.frontClipOn = view.backClipOn = false;
  // With a zero centre, the matrix gives the position of the old middle relative to the target,
  // which is the new centre.
  view.center = {};
  view.center = (shownView(view, 1, 1).viewingMatrix() * middle).convert2d();
  return view;
}

void takeUcsOfViewport() {
  OdDbDatabase* database = workingDatabase();
  if (!database || withTemporaryUcs.contains(database)) return;
  const ViewSwitch look(*database, L"CVPORT");
  OdDbAbstractViewTableRecord::View view;
  bool isItsOwn = false;
  withActiveViewport(OdDb::kForRead, [&](const auto& viewport) {
    view = viewport.view();
    isItsOwn = viewport.settings().ucsPerViewport;
  });
  // Without its own UCS the viewport receives the current one instead of replacing it.
  if (!isItsOwn) return keepInViewport();
  set(*database, {ucsOf(view), view.ucsId, view.ucsView});
  // A null id matches no viewport, so only those with UCSVP 0 can follow. Activating a viewport
  // with its own UCS doesn't turn its view.
  followWithViews({});
}
