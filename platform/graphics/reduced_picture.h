// Mipmaps of large images that appear small on the screen.
#pragma once
#include <memory>

#include "graphics/pixels.h"

// A copy of the image with 1/2, 1/4, … of its width and height, reduced as far as `pixelsToOne` image pixels per screen
// pixel allow. Cached as long as the image exists. Returns the image itself if reducing isn't worthwhile.
std::shared_ptr<const Pixels> reducedPicture(const std::shared_ptr<const Pixels>& picture, double pixelsToOne);
void forgetReducedPictures();  // frees copies of deleted images at once; otherwise drawing the next image does
