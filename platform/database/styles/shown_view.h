// Converts stored view settings to those of the renderer.
#pragma once
#include "database/styles/view_values.h"
#include "graphics/view.h"

// For a window of this size in pixels. In perspective, the camera distance follows from the lens
// length and the view height.
OdGsView shownView(const ViewValues& view, int width, int height);
std::optional<FaceStyle> facesOf(OdDbObjectId visualStyle);  // no value: wireframe
double distanceOfEye(double lensLength, double height);

bool isAlongAxis(const ViewValues& view);  // of the world or of the view's own coordinate system
// Suffix for displayed scales: ", angled" if the view direction is neither horizontal (such views may be elevations of
// any wall) nor parallel to an axis.
OdString tiltOf(const ViewValues& view);

// In perspective, `direction` is the vector from the target to the camera. Call this after changing the view.
void placeEye(ViewValues& view);

void takeVisualStyle(ViewValues& view, OdDbObjectId style);  // also sets the render mode that is most similar
