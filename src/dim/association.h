// Makes new dimensions follow what they measure, and tells how existing ones do.
#pragma once
#include "prompts/point_references.h"

class OdDbDimension;

// A dimension on a sheet measures what a viewport shows: how many drawing units a unit of the sheet is, negative as
// DIMLFAC has it for sheets.
using ViewportFactor = std::optional<double>;

// With DIMASSOC 2. False: the dimension stays as it is.
bool createDimAssociativity(OdDbObjectId dimension, const DimAssocPointRefs& references, bool isTransSpatial = false);
void tellUnlessAssociative(const DimAssocPointRefs& references);

// All points were given through one viewport.
ViewportFactor computeTransSpatialDimLfac(const DimAssocPointRefs& references, OdDbObjectId* viewport = nullptr);

// What one of its defining points is attached to. False: to nothing.
bool findDimAssocPointRef(OdDbObjectId dimension, const OdGePoint3d& point, DimAssocPointRef& reference);
ViewportFactor computeDimLfacFromAssoc(OdDbObjectId dimension, const OdGePoint3d& point);
ViewportFactor readDimAssocLfac(const OdDbDimension& dimension);  // as it was stored with the dimension
