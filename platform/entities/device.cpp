#include "entities/device.h"

#include "entities/picture.h"
#include "windows/painter.h"

OdGsDevice::OdGsDevice(HWND window) : window_(window) {
  const Pixels& pixels = windowPixels(window);
  onSize(pixels.width, pixels.height);
}

void OdGsDevice::onSize(int width, int height) {
  width_ = std::max(width, 1), height_ = std::max(height, 1);
  for (OdGsView* view : views_) view->setSize(width_, height_);
}

void OdGsDevice::addView(OdGsView* view) {
  if (!view || views_.contains(view)) return;
  view->setSize(width_, height_);
  views_.append(view);
}

void OdGsDevice::update() {
  const uint32_t rgb = (background_ & 0xFF) << 16 | (background_ & 0xFF00) | (background_ >> 16 & 0xFF);
  Pixels picture(width_, height_, 0xFF000000 | rgb);
  for (const OdGsView* view : views_) drawOnto(picture, *view, view->drawables(), 0xFF000000 | rgb);
  Pixels& shown = windowPixels(window_);
  for (int y = 0; y < std::min(shown.height, height_); ++y) {
    std::copy_n(&picture.argb[size_t(y) * width_], std::min(shown.width, width_), &shown.at(0, y));
  }
}
