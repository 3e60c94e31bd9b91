// Creates dimensions, leaders and tolerances: applies their style and adds them to the drawing.
#pragma once
#include "annotation/dimension.h"
#include "dim/association.h"
#include "editor/coordinates.h"
#include "editor/new_entity.h"

class OdDbFcf;
class OdDbLeader;

// Applies the current style, or its variant for this type of dimension, with the current overrides. The dimension
// becomes annotative if the style is.
void applyCurrentDimStyleToDimension(OdDbDimension& dimension, ViewportFactor factor = {});
// With DIMCONTINUEMODE 1, copies style, overrides and layer from the continued dimension.
void applyContinueDimStyle(OdDbDimension& dimension, OdDbObjectId base, ViewportFactor factor = {});
// Multiplies measured lengths by the factor of the viewport that shows the measured objects.
void storeDimLfacOverride(OdDbDimension& dimension, ViewportFactor factor);
void applyCurrentDimStyleToLeader(OdDbLeader& leader);
void applyCurrentDimStyleToFcf(OdDbFcf& tolerance);
// Scale for styles that leave it to the layout (DIMSCALE 0): gives dimensions in a viewport their proper size on the
// layout.
double layoutScale();

void setDimHorizontalRotationToUcs(OdDbDimension& dimension);
double dimElevationAt(const OdGePoint3d& point);  // in the object coordinate system of the UCS, including ELEVATION
// With DIMUPT the text keeps this position.
void setDimTextPositionAt(OdDbDimension& dimension, const OdGePoint3d& position);

// Adds it to the current space; null on failure. DIMCONTINUE and DIMBASELINE continue from the last one.
OdDbObjectId postDimensionToDb(std::unique_ptr<OdDbDimension> dimension);
HostStatus postExplodedDimension(OdDbDimension& dimension, OdDbObjectIdArray* ids = nullptr);  // adds only its parts
// Adds it according to DIMASSOC: as an associative dimension, a dimension, or separate parts. With `printsText`, prints
// the measured text. The new objects are appended to `made`.
OdDbObjectId postNewDimension(std::unique_ptr<OdDbDimension> dimension, const DimAssocPointRefs& references,
                              bool printsText, OdDbObjectIdArray* made = nullptr);

void printDimensionText(const OdDbDimension& dimension);

double dimLineSpacing();  // distance between baseline dimensions and between ordinate texts, from DIMDLI and the scale

void setLastDimension(OdDbObjectId id);
OdDbObjectId lastDimension();  // the last dimension that is in the current space and in the plane of the UCS

// Creates a dimension in the plane of the UCS.
template <class T>
std::unique_ptr<T> newDimension(ViewportFactor factor = {}) {
  auto dimension = newEntity<T>();
  setDimHorizontalRotationToUcs(*dimension);
  applyCurrentDimStyleToDimension(*dimension, factor);
  return dimension;
}
