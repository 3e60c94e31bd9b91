#include "graphics/reduced_picture.h"

#include <map>

// Halves the size: each pixel is the mean of four.
static std::shared_ptr<const Pixels> half(const Pixels& picture) {
  auto reduced = std::make_shared<Pixels>(picture.width / 2, picture.height / 2);
  constexpr uint32_t odd = 0xFF00FF, rounding = 0x20002;  // adds alternate colour channels of four pixels at once
  for (int y = 0; y < reduced->height; ++y) {
    const uint32_t* above = &picture.argb[size_t(2 * y) * size_t(picture.width)];
    const uint32_t* below = above + picture.width;
    for (uint32_t *to = &reduced->at(0, y), *end = to + reduced->width; to != end; ++to, above += 2, below += 2) {
      const uint32_t even =
          (above[0] >> 8 & odd) + (above[1] >> 8 & odd) + (below[0] >> 8 & odd) + (below[1] >> 8 & odd);
      const uint32_t others = (above[0] & odd) + (above[1] & odd) + (below[0] & odd) + (below[1] & odd);
      *to = ((even + rounding) >> 2 & odd) << 8 | ((others + rounding) >> 2 & odd);
    }
  }
  return reduced;
}

using Copies = std::vector<std::shared_ptr<const Pixels>>;
static auto& copiesOfAll() {  // never destroyed, because drawings may outlive static objects
  static auto& all = *new std::map<std::weak_ptr<const Pixels>, Copies, std::owner_less<>>;
  return all;
}

void forgetReducedPictures() {
  std::erase_if(copiesOfAll(), [](const auto& known) { return known.first.expired(); });
}

std::shared_ptr<const Pixels> reducedPicture(const std::shared_ptr<const Pixels>& picture, double pixelsToOne) {
  constexpr int large = 512;
  if (!(pixelsToOne >= 2) || std::min(picture->width, picture->height) < large) return picture;
  if (!copiesOfAll().contains(picture)) forgetReducedPictures();
  Copies& copies = copiesOfAll()[picture];
  std::shared_ptr<const Pixels> reduced = picture;
  for (size_t i = 0; pixelsToOne >= 2 && std::min(reduced->width, reduced->height) >= large; ++i, pixelsToOne /= 2) {
    if (i == copies.size()) copies.push_back(half(*reduced));
    reduced = copies[i];
  }
  return reduced;
}
