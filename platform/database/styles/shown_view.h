// How the view of a viewport, or a saved one, is drawn and picked in.
#pragma once
#include "database/styles/view_values.h"
#include "graphics/view.h"

// In so many pixels. In perspective the eye stands as far back as its lens needs to show the view's height.
OdGsView shownView(const ViewValues& view, int width, int height);
std::optional<FaceStyle> facesOf(OdDbObjectId visualStyle);  // none: wires
double distanceOfEye(double lensLength, double height);

bool isAlongAxis(const ViewValues& view);  // of the world or of its own coordinate system
// Stands behind the scale wherever that is told: ", angled", and nothing for plans, for level views, which may be
// elevations of any wall, and along an axis of the view's own coordinate system.
OdString tiltOf(const ViewValues& view);

// In perspective the direction reaches from the target to the eye. To be called after changes.
void placeEye(ViewValues& view);

void takeVisualStyle(ViewValues& view, OdDbObjectId style);  // with the way to draw faces that comes nearest
