// ZOOM, PAN, REDRAW, REGEN and PICTURE.
#include "core/path.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/screen_picture.h"
#include "editor/selection.h"
#include "editor/views.h"
#include "entities/entity.h"
#include "graphics/image_file.h"
#include "host_commands.h"

namespace {

// Earlier views of each document, the last one at the back.
class ViewHistory final : KvApDocManagerReactor {
 public:
  static ViewHistory& instance() {
    static ViewHistory& history = *new ViewHistory;
    return history;
  }
  void push(const ViewState& view) { current().push_back(view); }
  std::optional<ViewState> pop() {
    if (current().empty()) return {};
    const ViewState view = current().back();
    current().pop_back();
    return view;
  }

 private:
  ViewHistory() { kvDocManagerPtr()->addReactor(this); }
  std::vector<ViewState>& current() { return views_[kvDocManagerPtr()->curDocument()]; }
  void documentToBeDestroyed(KvApDocument* document) override { views_.erase(document); }

  std::map<KvApDocument*, std::vector<ViewState>> views_;
};

void show(const ViewState& view) {
  ViewHistory::instance().push(currentView());
  setCurrentView(view);
}

// What a box in the world covers in the plane of the screen.
OdGeExtents2d onScreen(OdGeExtents3d box) {
  OdGeExtents2d area;
  if (!box.isValid()) return area;
  box.transformBy(lmutads::getCurViewWcs2DcsMatrix());
  area.addPoint({box.minPoint.x, box.minPoint.y});
  area.addPoint({box.maxPoint.x, box.maxPoint.y});
  return area;
}

OdGeExtents2d onScreen(OdDbObjectId id) {
  OdGeExtents3d box;
  auto entity = open<OdDbEntity>(id);
  return entity && entity->getGeomExtents(box) == eOk ? onScreen(box) : OdGeExtents2d();
}

void showArea(const OdGeExtents2d& area) {
  if (!area.isValid()) return;
  ViewState view = currentView();
  const double aspect = currentAspect(), margin = 1.02;
  const double width = area.maxPoint.x - area.minPoint.x, height = area.maxPoint.y - area.minPoint.y;
  if (std::max(width, height) > 0) {
    view.height = std::max(height, width / aspect) * margin;
    view.width = view.height * aspect;
  }
  view.center = {(area.minPoint.x + area.maxPoint.x) / 2, (area.minPoint.y + area.maxPoint.y) / 2};
  show(view);
}

OdGeExtents2d extents() {
  OdGeExtents2d area;
  auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
  for (OdDbObjectId id : space->newIterator()) area.addExt(onScreen(id));
  return area;
}

OdGeExtents2d limits() {
  OdGePoint2d min, max;
  lmutads::getVar(L"LIMMIN", min);
  lmutads::getVar(L"LIMMAX", max);
  return onScreen(OdGeExtents3d(OdGePoint3d(min), OdGePoint3d(max)));
}

void zoomAll() {
  OdGeExtents2d area = limits();
  area.addExt(extents());
  showArea(area);
}

void zoomWindow(const OdGePoint3d* first) {
  OdGePoint3d corner, other;
  if (first) {
    corner = *first;
  } else if (kvedGetPoint(nullptr, L"\nFirst corner: ", corner) != RTNORM) {
    return;
  }
  if (kvedGetCorner(corner, L"\nOther corner: ", other) != RTNORM) return;
  const OdGePoint3d a = lmutads::kvdbUcs2Dcs(corner), b = lmutads::kvdbUcs2Dcs(other);
  OdGeExtents2d area;
  area.addPoint({a.x, a.y});
  area.addPoint({b.x, b.y});
  showArea(area);
}

void zoomCenter() {
  OdGePoint3d center;
  if (kvedGetPoint(nullptr, L"\nCenter of the view: ", center) != RTNORM) return;
  ViewState view = currentView();
  double height = view.height;
  kvedInitGet(kNoZero | kNoNegative);
  const OdString prompt = formatText(L"\nHeight of the view <%s>: ", kvdbRToS(height));
  if (kvedGetDist(nullptr, prompt, height) == RTCAN) return;
  const OdGePoint3d at = lmutads::kvdbUcs2Dcs(center);
  view.center = {at.x, at.y};
  view.width *= height / view.height;
  view.height = height;
  show(view);
}

void zoomObjects() {
  RxSelectSet selection;
  if (selection.impliedSelect() != kSelected && selection.userSelect() != kSelected) return;
  OdGeExtents2d area;
  for (const SelectedObject& object : selection) area.addExt(onScreen(object.id));
  showArea(area);
}

void zoomPrevious() {
  const auto view = ViewHistory::instance().pop();
  view ? void(setCurrentView(*view)) : kvutPrintf(L"\nThere is no earlier view.");
}

// "2X" shows things twice as large; "2" twice as large as when the limits fill the view.
bool zoomByFactor(const OdString& text) {
  wchar_t* end = nullptr;
  const double factor = std::wcstod(text.c_str(), &end);
  const bool relative = equalNoCase(end, L"x");
  if (!(factor > 0) || !std::isfinite(factor) || (*end && !relative)) return false;
  ViewState view = currentView();
  const OdGeExtents2d page = limits();
  const double height = relative || !page.isValid() ? view.height : page.maxPoint.y - page.minPoint.y;
  const double aspect = view.width / view.height;
  view.height = height / factor;
  view.width = view.height * aspect;
  show(view);
  return true;
}

void zoom() {
  OdGePoint3d corner;
  for (;;) {
    kvedInitGet(kAnyText, L"All Center Extents Object Previous Window _All Center Extents Object Previous Window");
    const HostStatus status = kvedGetPoint(
        nullptr, L"\nCorner of a window, a factor (2X), or [All/Center/Extents/Object/Previous/Window]: ", corner);
    if (status == RTNORM) return zoomWindow(&corner);
    if (status != RTKWORD) return;
    OdString word;
    kvedGetInput(word);
    if (word == L"All") return zoomAll();
    if (word == L"Center") return zoomCenter();
    if (word == L"Extents") return showArea(extents());
    if (word == L"Object") return zoomObjects();
    if (word == L"Previous") return zoomPrevious();
    if (word == L"Window") return zoomWindow(nullptr);
    if (zoomByFactor(word)) return;
    kvutPrintf(L"\nThat is neither a point, a factor nor an option.");
    kvedTerminalLsp();
  }
}

// Moves the drawing under the view.
void pan() {
  OdGePoint3d from, to;
  if (kvedGetPoint(nullptr, L"\nBase point or displacement: ", from) != RTNORM) return;
  const HostStatus status = kvedGetPoint(&from, L"\nSecond point: ", to);
  if (status != RTNORM && status != RTNONE) return;
  const OdGePoint3d start = lmutads::kvdbUcs2Dcs(status == RTNONE ? OdGePoint3d() : from);
  const OdGePoint3d end = lmutads::kvdbUcs2Dcs(status == RTNONE ? from : to);
  ViewState view = currentView();
  view.center = {view.center.x - (end.x - start.x), view.center.y - (end.y - start.y)};
  show(view);
}

void picture() {
  OdString file;
  kvedInitGet(kNoEnter);
  if (kvedGetString(true, L"\nFile for a picture of the view: ", file) != RTNORM) return;
  const bool saved = saveImage(absolutePath(file), pictureOfScreen());
  kvutPrintf(saved ? L"\n%s shows the view." : L"\nThe picture %s can't be written.", file);
}

}  // namespace

void addViewCommands() {
  constexpr unsigned whileSelected = kTransparentCommand | kUsesPickSet | kRedrawCommand;  // what is selected stays so
  addHostCommand(L"ZOOM", zoom, whileSelected);
  addHostCommand(L"PAN", pan, whileSelected);
  addHostCommand(L"PICTURE", picture, whileSelected);
  addHostCommand(
      L"REDRAW", [] { kvedRedraw(); }, whileSelected);
  addHostCommand(L"REGEN", lmutads::KvedRegen);
  addHostCommand(L"REGENALL", lmutads::KvedRegenAll);
}
