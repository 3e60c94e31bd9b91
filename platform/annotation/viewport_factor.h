// Dimensions on a layout that measure the model through a viewport show its true lengths: their DIMLFAC is the user's
// own factor times one for the scale of the viewport.
#pragma once
#include <optional>

class OdDbDimension;

// Drawing units per layout unit, negative as in DIMLFAC for layouts. Null if the dimension measures its own space.
std::optional<double> viewportFactor(const OdDbDimension& dimension);
std::optional<double> storedViewportFactor(const OdDbDimension& dimension);
double ownLengthFactor(const OdDbDimension& dimension);  // DIMLFAC without the factor of the viewport
void applyViewportFactor(OdDbDimension& dimension, double factor);
// Replaces the factor, unless the user has changed DIMLFAC since it was applied.
void updateViewportFactor(OdDbDimension& dimension, double factor);
