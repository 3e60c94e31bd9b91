#include "array/grip_loop.h"

#include "array/array_grips.h"
#include "array/array_options.h"
#include "array/expression_input.h"
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/selection.h"

namespace {

constexpr Text typeLine{52953, L"\nType = %s  Associative = %s"};
constexpr Text typeNames[] = {{52912, L"Rectangular"}, {52910, L"Path"}, {52911, L"Polar"}};

}  // namespace

void showArrayType(const ArrayRun& run) {
  kvutPrintf(typeLine, typeNames[run.arrayType], run.associative ? yesName : noName);
}

void runGripLoop(OdDbObjectId array, OdDbObjectId body, const GripLoop& loop) {
  selectArray(array);
  ShownArrayGrips grips;
  for (;;) {
    loop.beginPass();
    grips.show(body);
    kvedInitGet(kNoLimits | kNoObjectSnap, loop.keywords);
    OdGePoint3d point;
    const HostStatus status = kvedGetPoint(nullptr, loop.prompt, point);
    if (status == RTNORM) {
      const auto grip = arrayGripAt(body, kvdbUcs2Wcs(point));
      if (grip && !(loop.ignoresShift && lmedIsPressShift())) editArrayGrip(body, *grip);
      continue;
    }
    const OdString word = chosenKeyword();
    if (status != RTKWORD || word == L"eXit") break;
    for (const ArrayOption& option : loop.options) {
      if (equalNoCase(word, option.word)) option.run();
    }
  }
  clearPickfirst();
}
