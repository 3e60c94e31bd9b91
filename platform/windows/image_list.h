// A list of images of the same size, accessed by index, for lists and trees.
#pragma once
#include "windows/device_context.h"

class CImageList {
 public:
  CImageList() = default;
  CImageList(int width, int height) : size_{width, height} {}
  int Add(const HBITMAP& picture);  // returns the index; a wide picture is split into several images
  int Add(const HBITMAP& strip, COLORREF transparent);
  int GetImageCount() const { return int(pictures_.size()); }
  CSize GetSize() const { return size_; }
  HBITMAP GetImage(int index) const;  // null if out of range
  void Draw(CDC& dc, int index, CPoint at, bool onSelection = false) const;
  void RemoveAll() {
    pictures_.clear();
    selected_.clear();
  }

 private:
  CSize size_{16, 16};
  std::vector<HBITMAP> pictures_, selected_;  // for normal and for selected rows
};
