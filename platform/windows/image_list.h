// Small pictures of one size, chosen by their index.
#pragma once
#include "windows/device_context.h"

class CImageList {
 public:
  CImageList() = default;
  CImageList(int width, int height) : size_{width, height} {}
  int Add(const HBITMAP& picture);  // index; a wide one is cut into several
  int Add(const HBITMAP& strip, COLORREF transparent);
  int GetImageCount() const { return int(pictures_.size()); }
  CSize GetSize() const { return size_; }
  HBITMAP GetImage(int index) const;  // null when there is none
  void Draw(CDC& dc, int index, CPoint at, bool onSelection = false) const;
  void RemoveAll() { pictures_.clear(), selected_.clear(); }

 private:
  CSize size_{16, 16};
  std::vector<HBITMAP> pictures_, selected_;  // as they show on usual and on selected rows
};
