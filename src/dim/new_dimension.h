// New dimensions, leaders and tolerances: their style, their place, and how they get into the drawing.
#pragma once
#include "annotation/dimension.h"
#include "dim/association.h"
#include "editor/coordinates.h"

class OdDbFcf;
class OdDbLeader;

// The current style, or its child for this kind of dimension, with the current overrides. Annotative as the style is.
void applyCurrentDimStyleToDimension(OdDbDimension& dimension, ViewportFactor factor = {});
// With DIMCONTINUEMODE 1 the style, overrides and layer of the dimension that it continues.
void applyContinueDimStyle(OdDbDimension& dimension, OdDbObjectId base, ViewportFactor factor = {});
void applyCurrentDimStyleToLeader(OdDbLeader& leader);
void applyCurrentDimStyleToFcf(OdDbFcf& tolerance);
// A scale of 0 leaves it to the layout: what is made in a viewport of a sheet has its size on the sheet.
double layoutScale();

void setDimHorizontalRotationToUcs(OdDbDimension& dimension);
double dimElevationAt(const OdGePoint3d& point);  // in the ECS of the UCS, with ELEVATION over its plane
// With DIMUPT the text stays there.
void setDimTextPositionAt(OdDbDimension& dimension, const OdGePoint3d& position);

// Into the current space; null when that failed. DIMCONTINUE and DIMBASELINE go on from the last one.
OdDbObjectId postDimensionToDb(std::unique_ptr<OdDbDimension> dimension);
HostStatus postExplodedDimension(OdDbDimension& dimension, OdDbObjectIdArray* ids = nullptr);  // its parts alone
// As DIMASSOC says: whole, with what its points are attached to, or its parts. Tells the measured text unless the user
// was asked for it. What is made is appended to `made`.
OdDbObjectId postNewDimension(std::unique_ptr<OdDbDimension> dimension, const DimAssocPointRefs& references,
                              bool tellsText, OdDbObjectIdArray* made = nullptr);

void tellDimensionText(const OdDbDimension& dimension);

double dimLineSpacing();  // of a baseline and of the texts of ordinates, as DIMDLI and the scale say

void setLastDimension(OdDbObjectId id);
OdDbObjectId lastDimension();  // of the drawing, where it lies in the current space and the plane of the UCS

// A new dimension in the plane of the UCS.
template <class T>
std::unique_ptr<T> newDimension(ViewportFactor factor = {}) {
  auto dimension = std::make_unique<T>();
  dimension->setDatabaseDefaults();
  dimension->setNormal(ucsNormalVector());
  setDimHorizontalRotationToUcs(*dimension);
  applyCurrentDimStyleToDimension(*dimension, factor);
  return dimension;
}
