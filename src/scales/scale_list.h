// Lists of annotation scales as they are edited, and the user's default lists, from which drawings are reset.
#pragma once
#include <vector>

#include "core/text.h"
#include "database/id.h"

struct ScaleListEntry {  // so many paper units are so many drawing units
  OdString name, ratioText;
  double paperUnits = 1, drawingUnits = 1;
  bool inUse = false;        // can't be deleted
  OdDbObjectId scaleId{};    // of the drawing's scale; null for one that is in no drawing
  OdString dictionaryKey{};  // of that
};
using ScaleList = std::vector<ScaleListEntry>;

// The first of this name, whatever its case; -1 = none.
int findScale(const ScaleList& scales, const OdString& name);

const ScaleList& builtInMetricScales();
const ScaleList& builtInImperialScales();

// What the profile keeps; the built-in tables until somebody has changed them.
struct DefaultScales {
  ScaleList metric, imperial;
};
DefaultScales loadDefaultScaleList();
void saveDefaultScaleList(const DefaultScales& scales);
// "1:1", then the defaults for these units. Of scales with the same name the imperial one counts.
enum class DefaultUnits { kMetric, kImperial, kBoth };
ScaleList buildDefaultScales(DefaultUnits units);

// ---- How they are told ----

// "1 paper units = 100 drawing units"
OdString formatScaleDescription(double paperUnits, double drawingUnits);
OdString plainScaleNumber(double value);  // as it is offered to be edited
// At the command line, in columns; then the text window.
void printScaleList(const ScaleList& scales);
