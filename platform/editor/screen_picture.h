// What the user of a drawing has before him: the current view with selected objects, the preview of a drag that waits
// for its answer, transient graphics and temporary vectors.
#pragma once
#include "graphics/pixels.h"

Pixels pictureOfScreen();
