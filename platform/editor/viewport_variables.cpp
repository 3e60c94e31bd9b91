// System variables that describe the current view or are stored per viewport.
#include "core/at_start.h"
#include "core/upcalls.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "database/styles/visual_style.h"
#include "editor/active_viewport.h"
#include "editor/current_ucs.h"
#include "editor/upcalls.h"
#include "editor/views.h"

namespace {

using Settings = OdDbViewportTableRecord::Settings;

template <class Get, class Put>
void keptByViewport(VariableName name, Get get, Put put) {
  auto read = [name, get] {
    OdResBuf value = name->initialValue();
    withActiveViewport(OdDb::kForRead, [&](const auto& viewport) { value = get(viewport.settings()); });
    return value;
  };
  auto write = [put](const OdResBuf& value) {
    return withActiveViewport(OdDb::kForWrite, [&](auto& viewport) {
      Settings settings = viewport.settings();
      put(settings, value);
      viewport.setSettings(settings);
    });
  };
  computeVariable(name, read, write);
}

void flag(VariableName name, bool Settings::*field) {
  keptByViewport(
      name, [field](const Settings& s) { return OdResBuf(RTSHORT, s.*field ? 1 : 0); },
      [field](Settings& s, const OdResBuf& v) { s.*field = v.integer() != 0; });
}
void number(VariableName name, int Settings::*field) {
  keptByViewport(
      name, [field](const Settings& s) { return OdResBuf(RTSHORT, s.*field); },
      [field](Settings& s, const OdResBuf& v) { s.*field = int(v.integer()); });
}
void point(VariableName name, OdGePoint2d Settings::*field) {
  keptByViewport(
      name, [field](const Settings& s) { return OdResBuf(RTPOINT, OdGePoint3d(s.*field)); },
      [field](Settings& s, const OdResBuf& v) { s.*field = v.point().convert2d(); });
}

// The layout that becomes current when CTAB or TILEMODE is set to this value; null for other variables.
OdDbObjectId tabFor(const OdDbDatabase& drawing, std::wstring_view name, const OdResBuf& value) {
  if (name == L"CTAB") return drawing.getLayoutDictionary()->getAt(value.text());
  if (name != L"TILEMODE" || value.integer() || !drawing.tilemode()) return {};
  const auto layout = open<OdDbBlockTableRecord>(drawing.getPaperSpaceId());
  return layout ? layout->getLayoutId() : OdDbObjectId();
}

// Registers a variable stored in the drawing, whose name there may vary. `changed` is called after each change.
void keptByDrawing(VariableName name, OdString (*inDrawing)(const wchar_t*), void (*changed)()) {
  auto read = [name, inDrawing] {
    OdResBuf value = name->initialValue();
    if (const OdDbDatabase* database = workingDatabase()) database->headerVar(inDrawing(name->name), value);
    value.type = name->type;
    return value;
  };
  auto write = [name, inDrawing, changed](const OdResBuf& value) {
    OdDbDatabase* database = workingDatabase();
    const OdDbObjectId tab = database ? tabFor(*database, name->name, value) : OdDbObjectId();
    if (!database || (tab ? showLayout(tab) : database->setHeaderVar(inDrawing(name->name), value)) != eOk)
      return false;
    if (changed) changed();
    return true;
  };
  computeVariable(name, read, write);
}
OdString asItIs(const wchar_t* name) { return name; }

OdGePoint3d displayToUcs(OdGePoint2d display) {
  return kvedGetCurrentUCS().inverse() * (lmutads::getCurViewWcs2DcsMatrix().inverse() * OdGePoint3d(display));
}
// A corner of the visible area in UCS: -1 for the lower left, 1 for the upper right.
OdResBuf screenCorner(double side) {
  const ViewState view = currentView();
  const OdGeVector2d half(view.height * currentAspect() / 2, view.height / 2);
  return OdResBuf(RT3DPOINT, displayToUcs(view.center + half * side));
}

// The standard sides of a UCS have predefined names.
OdResBuf nameOfUcs() {
  constexpr const wchar_t* sides[] = {L"", L"*TOP*", L"*BOTTOM*", L"*FRONT*", L"*BACK*", L"*LEFT*", L"*RIGHT*"};
  if (const auto view = currentUcsView()) return {RTSTR, sides[view]};
  const auto record = open<OdDbUCSTableRecord>(currentUcsId());
  return {RTSTR, record ? record->getName() : OdString()};
}

const AtStart connected([] {
  flag(L"GRIDMODE", &Settings::gridOn);
  flag(L"SNAPMODE", &Settings::snapOn);
  flag(L"SNAPSTYL", &Settings::isometricSnap);
  flag(L"UCSFOLLOW", &Settings::ucsFollows);
  flag(L"UCSVP", &Settings::ucsPerViewport);
  number(L"GRIDDISPLAY", &Settings::gridFlags);
  number(L"GRIDMAJOR", &Settings::gridMajor);
  number(L"SNAPISOPAIR", &Settings::snapPair);
  point(L"GRIDUNIT", &Settings::gridSpacing);
  point(L"SNAPUNIT", &Settings::snapSpacing);
  point(L"SNAPBASE", &Settings::snapBase);
  keptByViewport(
      L"SNAPANG", [](const Settings& s) { return OdResBuf(RTREAL, s.snapAngle); },
      [](Settings& s, const OdResBuf& v) { s.snapAngle = v.real(); });
  keptByViewport(
      L"UCSICON", [](const Settings& s) { return OdResBuf(RTSHORT, int(s.iconOn) + 2 * int(s.iconAtOrigin)); },
      [](Settings& s, const OdResBuf& v) {
        s.iconOn = v.integer() & 1;
        s.iconAtOrigin = v.integer() & 2;
      });

  computeVariable(L"VISUALSTYLE", [] {
    OdResBuf name = VariableName(L"VISUALSTYLE")->initialValue();
    withActiveViewport(OdDb::kForRead, [&](const auto& viewport) {
      if (const auto style = open<OdDbVisualStyle>(viewport.view().visualStyle)) name = {RTSTR, style->name()};
    });
    return name;
  });
  computeVariable(L"UCSNAME", nameOfUcs);
  for (const VariableName name : std::initializer_list<VariableName>{L"UCSORG", L"UCSXDIR", L"UCSYDIR", L"UCSBASE"}) {
    keptByDrawing(name, ucsVariable, nullptr);
  }
  for (const VariableName name : std::initializer_list<VariableName>{L"CVPORT", L"TILEMODE", L"CTAB"})
    keptByDrawing(name, asItIs, takeUcsOfViewport);

  // The drawing stores it in WCS.
  computeVariable(
      L"INSBASE",
      [] {
        OdResBuf value = VariableName(L"INSBASE")->initialValue();
        if (readHeaderVariable(L"INSBASE", value)) value.value = kvdbWcs2Ucs(value.point());
        return value;
      },
      [](const OdResBuf& value) {
        return writeHeaderVariable(L"INSBASE", {RT3DPOINT, kvdbUcs2Wcs(value.point())});
      });
  computeVariable(L"VIEWCTR", [] { return OdResBuf(RT3DPOINT, displayToUcs(currentView().center)); });
  computeVariable(L"VIEWSIZE", [] { return OdResBuf(RTREAL, currentView().height); });
  computeVariable(L"VIEWTWIST", [] { return OdResBuf(RTREAL, currentView().twist); });
  computeVariable(L"LENSLENGTH", [] { return OdResBuf(RTREAL, currentView().lensLength); });
  computeVariable(L"TARGET", [] { return OdResBuf(RT3DPOINT, kvdbWcs2Ucs(currentView().target)); });
  computeVariable(L"VIEWDIR", [] { return OdResBuf(RT3DPOINT, kvdbWcs2Ucs(currentView().direction).asPoint()); });
  computeVariable(L"SCREENSIZE", [] { return OdResBuf(RTPOINT, OdGePoint3d(screenSize())); });
  computeVariable(L"VSMIN", [] { return screenCorner(-1); });
  computeVariable(L"VSMAX", [] { return screenCorner(1); });
});

}  // namespace
