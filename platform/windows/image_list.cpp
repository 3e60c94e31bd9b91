#include "windows/image_list.h"

#include "windows/pictures.h"

static void cut(const HBITMAP& picture, CSize size, std::vector<HBITMAP>& out) {
  const int width = int(size.cx * picture->scale), height = int(size.cy * picture->scale);
  for (int x = 0; x < picture->width; x += width) {
    auto part = std::make_shared<Pixels>(width, height);
    part->scale = picture->scale;
    for (int y = 0; y < std::min(height, picture->height); ++y)
      for (int i = 0; i < std::min(width, picture->width - x); ++i) part->at(i, y) = picture->at(x + i, y);
    out.push_back(part);
  }
}

int CImageList::Add(const HBITMAP& picture) {
  const int first = GetImageCount();
  if (!picture) {  // keep the index occupied
    pictures_.push_back(nullptr);
    selected_.push_back(nullptr);
    return first;
  }
  cut(picture, size_, pictures_);
  cut(pictureOnSelection(picture), size_, selected_);
  return first;
}

int CImageList::Add(const HBITMAP& strip, COLORREF transparent) {
  if (!strip) return Add(strip);
  auto clear = std::make_shared<Pixels>(*strip);
  const uint32_t hidden = uint32_t(GetRValue(transparent) << 16 | GetGValue(transparent) << 8 | GetBValue(transparent));
  for (uint32_t& c : clear->argb)
    if ((c & 0xFFFFFF) == hidden) c = 0;
  return Add(clear);
}

HBITMAP CImageList::GetImage(int index) const {
  return index >= 0 && index < GetImageCount() ? pictures_[size_t(index)] : nullptr;
}

void CImageList::Draw(CDC& dc, int index, CPoint at, bool onSelection) const {
  if (GetImage(index)) dc.DrawPicture(*(onSelection ? selected_ : pictures_)[size_t(index)], at);
}
