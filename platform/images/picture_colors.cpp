/*
 * Applies colour settings to pictures with premultiplied alpha, pixel by pixel. Pictures that the
 * settings don't change are passed on without a copy. A ColoredPicture remembers its last result;
 * when the picture or the settings change, it looks for an equal copy in a list shared by all of
 * them before it makes one. That list holds weak references only, so a copy lives as long as
 * somebody uses it.
 */
#include "images/picture_colors.h"

#include "core/memory_budget.h"

static uint32_t inColors(uint32_t pixel, const PictureColors& colors) {
  const uint32_t light = pixel & 255;
  // Only opaque greys are converted; their darkness becomes the alpha. A light value of 55 gives
  // alpha 200: 0xC8000000 for dark ink, 0xC8C8C8C8 for light ink.
  if (colors.isWhiteClear && pixel == (0xFF000000 | light * 0x10101))
    pixel = (255 - light) * (colors.isInkLight ? 0x1010101 : 0x1000000);
  const int own = int(pixel >> 24), shown = (colors.isTransparent ? own : 255) * (100 - colors.fade) / 100;
  int values[] = {int(pixel >> 16 & 255), int(pixel >> 8 & 255), int(pixel & 255)};
  for (int& value : values) {
    if (!colors.isTransparent)
      value += 255 - own;  // on white
    else if (own)
      value = value * 255 / own;  // undo the premultiplied alpha
    // At 50 both settings are neutral. With contrast 75 and brightness 60, 200 becomes 72 * 75 /
    // 50 + 128 + 51 = 287, which is then limited to 255.
    value = (value - 128) * colors.contrast / 50 + 128 + (colors.brightness - 50) * 255 / 50;
    value = std::clamp(value, 0, 255);
  }
  if (colors.isMonochrome) {
    values[0] = values[1] = values[2] = (values[0] * 299 + values[1] * 587 + values[2] * 114) / 1000;
  }
  uint32_t result = uint32_t(shown);
  for (int value : values) result = result << 8 | uint32_t(value * shown / 255);
  return result;
}

static std::shared_ptr<Pixels> draftOf(const Pixels& picture) {
  constexpr int step = 4;
  // Rounding up keeps the last partial step: 1001 pixels give 251, and the last one is read from
  // 1000, still inside.
  auto draft = std::make_shared<Pixels>((picture.width + step - 1) / step, (picture.height + step - 1) / step);
  for (int y = 0; y < draft->height; ++y) {
    for (int x = 0; x < draft->width; ++x) draft->at(x, y) = picture.at(x * step, y * step);
  }
  return draft;
}

static bool showsAsItIs(const Pixels& picture, const PictureColors& colors) {
  PictureColors plain;
  plain.isTransparent = colors.isTransparent;
  const auto isOpaque = [](uint32_t pixel) { return pixel >> 24 == 255; };
  return colors == plain && (colors.isTransparent || std::ranges::all_of(picture.argb, isOpaque));
}

std::shared_ptr<const Pixels> inColors(const std::shared_ptr<const Pixels>& picture, const PictureColors& colors) {
  if (!picture || showsAsItIs(*picture, colors)) return picture;
  constexpr int large = 256;
  const bool isReduced = colors.isDraft && std::max(picture->width, picture->height) > large;
  auto changed = isReduced ? draftOf(*picture) : std::make_shared<Pixels>(*picture);
  for (uint32_t& pixel : changed->argb) pixel = inColors(pixel, colors);
  return changed;
}

// Images with the same picture and settings share one copy.
static std::shared_ptr<const Pixels> shared(const std::shared_ptr<const Pixels>& picture, const PictureColors& colors) {
  struct Changed {
    std::weak_ptr<const Pixels> picture;
    PictureColors colors;
    std::weak_ptr<const Pixels> changed;
  };
  if (showsAsItIs(*picture, colors)) return picture;
  static std::vector<Changed> all;
  std::erase_if(all, [](const Changed& one) { return one.picture.expired() || one.changed.expired(); });
  for (const Changed& one : all)
    if (one.colors == colors && one.picture.lock() == picture) return one.changed.lock();
  // Checked before copying, with the full size even for drafts.
  if (double(picture->argb.size()) * sizeof(uint32_t) > availableMemory()) return nullptr;
  const std::shared_ptr<const Pixels> changed = inColors(picture, colors);
  all.push_back({picture, colors, changed});
  return changed;
}

std::shared_ptr<const Pixels> ColoredPicture::of(const std::shared_ptr<const Pixels>& picture,
                                                 const PictureColors& colors) {
  if (!picture) return nullptr;
  if (picture_.lock() != picture || colors_ != colors) {
    picture_ = picture;
    colors_ = colors;
    // Releases the old copy first, so that its memory can be available for the new one.
    changed_ = nullptr;
    changed_ = shared(picture, colors);
    if (!changed_) {
      // Without this, the next call would take the failure for a known result and return the
      // unadjusted picture.
      picture_.reset();
      return nullptr;
    }
    if (changed_ == picture) changed_ = nullptr;
  }
  return changed_ ? changed_ : picture;
}
