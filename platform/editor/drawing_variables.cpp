// System variables that describe the current drawing.
#include "annotation/metric_scales.h"
#include "core/at_start.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/upcalls.h"
#include "core/variables.h"
#include "database/known_file.h"
#include "database/layout.h"
#include "database/styles/annotation_scale.h"
#include "editor/active_viewport.h"
#include "editor/document.h"
#include "entities/spatial_index.h"

namespace {

// Prefers the path recorded as shown for the file, then the document's title, then the database's
// file name. A title without an extension gets one, so `Plan` becomes `Plan.dwg`. Without a
// drawing the result is empty.
OdResBuf fileNameOfDrawing() {
  if (!workingDatabase()) return OdResBuf(RTSTR, L"");
  if (const OdString& shown = knownFile(*workingDatabase()).shownPath; !shown.empty())
    return OdResBuf(RTSTR, fileName(shown));
  const KvApDocument* document = kvDocManagerPtr()->document(workingDatabase());
  const OdString title = document ? document->title() : fileName(workingDatabase()->getFilename());
  return OdResBuf(RTSTR, fileExtension(title).empty() ? OdString(title + L".dwg") : title);
}

OdResBuf hasFile() {
  const OdString file = workingDatabase() ? workingDatabase()->getFilename() : OdString();
  // Having no drawing or no file name gives 0, and so does a recovery file.
  return OdResBuf(RTSHORT, !file.empty() && !isRecoveryFile(file));
}

// For an empty space, EXTMIN is greater than EXTMAX.
OdResBuf cornerOfExtents(OdGePoint3d OdGeExtents3d::*corner) {
  OdDbDatabase* database = workingDatabase();
  // `corner` selects the point, so that one function serves both EXTMIN and EXTMAX. Without a
  // drawing it is taken from a default-constructed box.
  return OdResBuf(RT3DPOINT, (database ? extentsOf(database->currentSpaceId()) : OdGeExtents3d()).*corner);
}

OdResBuf annotationScale() {
  // Remains 1 if there is no drawing or no current scale.
  double factor = 1;
  const auto scale = workingDatabase() ? workingDatabase()->cannoscale() : nullptr;
  if (scale) scale->getScale(factor);
  return OdResBuf(RTREAL, factor);
}

// Of the current viewport.
OdResBuf annotationScaleName() {
  const auto scale = workingDatabase() ? workingDatabase()->cannoscale() : nullptr;
  return OdResBuf(RTSTR, scale ? scale->getName() : OdString());
}
bool setAnnotationScale(const OdResBuf& name) {
  OdDbDatabase* drawing = workingDatabase();
  if (!drawing) return false;
  const auto scale = chosenScale(*drawing, name.text());
  // If chosenScale() finds nothing for the name, the drawing keeps its scale and the result is
  // false.
  return scale && drawing->setCannoscale(scale.get()) == eOk;
}

template <class Get>
std::function<OdResBuf()> ofView(Get get) {
  // `get` is captured by value, because the returned function outlives the call of ofView(). The
  // result is 0 if the callback isn't run.
  return [get] {
    double value = 0;
    withActiveViewport(OdDb::kForRead, [&](const auto& viewport) { value = get(viewport.view()); });
    return OdResBuf(RTREAL, value);
  };
}

// Functions are registered rather than values, since the working database can change. Only
// CANNOSCALE is given a setter here.
const AtStart connected([] {
  computeVariable(L"DWGNAME", fileNameOfDrawing);
  computeVariable(L"DWGTITLED", hasFile);
  computeVariable(L"EXTMIN", [] { return cornerOfExtents(&OdGeExtents3d::minPoint); });
  computeVariable(L"EXTMAX", [] { return cornerOfExtents(&OdGeExtents3d::maxPoint); });
  computeVariable(L"CANNOSCALE", annotationScaleName, setAnnotationScale);
  computeVariable(L"CANNOSCALEVALUE", annotationScale);
  computeVariable(L"UNDOMARKS",
                  [] { return OdResBuf(RTSHORT, workingDatabase() ? workingDatabase()->undoMarks() : 0); });
  computeVariable(L"FRONTZ", ofView([](const auto& view) { return view.frontClip; }));
  computeVariable(L"BACKZ", ofView([](const auto& view) { return view.backClip; }));
});

}  // namespace

bool isLayoutInMillimetres() {
  const OdDbDatabase* drawing = workingDatabase();
  // In model space the comparison of the ids already fails, so layoutUnit() is called only for a
  // layout.
  return drawing && drawing->currentSpaceId() != drawing->getModelSpaceId() &&
         layoutUnit(*drawing) == OdDb::kUnitsMillimeters;
}
