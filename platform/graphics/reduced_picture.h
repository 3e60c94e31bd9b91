// Large pictures that show small.
#pragma once
#include <memory>

#include "graphics/pixels.h"

// A copy with half, a quarter, … of the pixels each way, as small as it may be when so many of them come to one on the
// screen. It is kept as long as the picture is; the picture itself where it isn't worth it.
std::shared_ptr<const Pixels> reducedPicture(const std::shared_ptr<const Pixels>& picture, double pixelsToOne);
void forgetReducedPictures();  // those of pictures that are gone: otherwise they go when another one is drawn
