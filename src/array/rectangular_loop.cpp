#include "array/array_loops.h"
#include "array/array_options.h"
#include "array/grip_loop.h"

namespace {

constexpr Keywords keywords{20981,
                            L"ASsociative Base COUnt Spacing COLumns Rows Levels eXit clicK UPdate "
                            L"_ASsociative Base COUnt Spacing COLumns Rows Levels eXit clicK UPdate"};
constexpr Text prompt{52914,
                      L"\nSelect grip to edit array or [ASsociative/Base point/COUnt/Spacing/COLumns/Rows/Levels/eXit]"
                      L"<eXit>: "};

}  // namespace

OdDbObjectId runRectArrayLoop(ArrayRun& run, const OdDbObjectIdArray& sources) {
  run.arrayType = kRectangularArray;
  showArrayType(run);
  OdDbObjectId array, body;
  if (OdDbAssocArrayActionBody::createInstance(sources, nullptr,
                                               std::make_unique<OdDbAssocArrayRectangularParameters>(), array, body)) {
    return {};
  }
  RectArrayData data;
  bool baseChanged = false;
  const auto changeBase = [&] {
    OdGePoint3d point = data.sourceBasePoint;
    if (promptArrayBasePoint(run, point, !baseChanged, true) != RTNORM) return;
    applyArrayBasePoint(body, point);
    baseChanged = true;
  };
  runGripLoop(array, body,
              {keywords,
               prompt,
               false,
               [&] { readRectArrayData(body, data); },
               {{L"ASsociative", [&] { promptArrayAssociativity(run); }},
                {L"Base", changeBase},
                {L"COUnt", [&] { promptArrayCount(run, body, data); }},
                {L"Spacing", [&] { promptArraySpacing(body, data); }},
                {L"COLumns", [&] { promptArrayAxis(run, body, data, kColumns); }},
                {L"Rows", [&] { promptArrayAxis(run, body, data, kRows); }},
                {L"Levels", [&] { promptArrayAxis(run, body, data, kLevels); }},
                {L"UPdate", [&] { applyRectArrayData(body, data); }}}});
  return array;
}
