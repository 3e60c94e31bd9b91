// Makes new dimensions associative, and reports what existing ones are attached to.
#pragma once
#include "prompts/point_references.h"

class OdDbDimension;

// Dimensions on a layout can measure objects in a viewport. The factor is the number of drawing units per layout unit,
// negative as in DIMLFAC for layouts.
using ViewportFactor = std::optional<double>;

// Only with DIMASSOC 2. Returns false if the dimension isn't associative.
bool createDimAssociativity(OdDbObjectId dimension, const DimAssocPointRefs& references, bool isTransSpatial = false);
void warnIfNotAssociative(const DimAssocPointRefs& references);

// The factor if all points were picked in the same viewport.
ViewportFactor computeTransSpatialDimLfac(const DimAssocPointRefs& references, OdDbObjectId* viewport = nullptr);

// Finds what a defining point is attached to. Returns false if it isn't attached.
bool findDimAssocPointRef(OdDbObjectId dimension, const OdGePoint3d& point, DimAssocPointRef& reference);
ViewportFactor computeDimLfacFromAssoc(OdDbObjectId dimension, const OdGePoint3d& point);
ViewportFactor readDimAssocLfac(const OdDbDimension& dimension);  // as stored with the dimension
