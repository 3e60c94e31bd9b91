// Annotation scale lists for editing, and the user's default lists, which are used to reset the list of a drawing.
#pragma once
#include <vector>

#include "core/text.h"
#include "database/id.h"

struct ScaleListEntry {  // ratio of paper units to drawing units
  OdString name, ratioText;
  double paperUnits = 1, drawingUnits = 1;
  bool inUse = false;        // can't be deleted
  OdDbObjectId scaleId{};    // null if the scale isn't in the drawing
  OdString dictionaryKey{};  // key of scaleId
};
using ScaleList = std::vector<ScaleListEntry>;

// Returns the index of the first scale with this name, ignoring case, or -1.
int findScale(const ScaleList& scales, const OdString& name);

const ScaleList& builtInMetricScales();
const ScaleList& builtInImperialScales();

// Lists in the user's profile. Defaults to the built-in lists.
struct DefaultScales {
  ScaleList metric, imperial;
};
DefaultScales loadDefaultScaleList();
void saveDefaultScaleList(const DefaultScales& scales);
// Returns 1:1 followed by the default scales for these units. If metric and imperial scales have the same name, uses
// the imperial one.
enum class DefaultUnits { kMetric, kImperial, kBoth };
ScaleList buildDefaultScales(DefaultUnits units);

// ---- Texts ----

// For example "1 paper units = 100 drawing units".
OdString formatScaleDescription(double paperUnits, double drawingUnits);
OdString plainScaleNumber(double value);  // for editing
// Prints the scales in columns and opens the text window.
void printScaleList(const ScaleList& scales);
