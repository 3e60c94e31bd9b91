// Fast previews for dragging. If drawing the dragged objects takes too long for each mouse move, they are drawn in
// steps into a bitmap, which is moved, rotated and scaled with the cursor. When the mouse rests, they are redrawn
// exactly at their current position.
#pragma once
#include <optional>

#include "entities/picture.h"
#include "geometry/matrix.h"
#include "graphics/hairline.h"
#include "graphics/view.h"

class OdDbEntity;

class DraggedPicture {
 public:
  void show(Pixels& picture, const OdGsView& view, const OdDbEntity& dragged, uint32_t background = 0xFF000000);
  void forget();                             // call at the end of a drag
  bool isRough() const { return isRough_; }  // the picture is incomplete or only approximate
  // Draws another part while the mouse rests; returns true if the picture has changed.
  bool refine(const OdDbEntity& dragged);

 private:
  struct Layer {
    OdGsView view;  // larger than the window
    OdGeMatrix3d placed;
    Pixels pixels;
    // Value of Drag::changes when it was drawn; 0: drawn at the original position, so it can be transformed.
    uint64_t change = 0;
    PixelBox drawn{};  // bounding box of the non-empty pixels
    bool isTrue = false;
    GradualDrawing drawing{};

    bool isCut() const;    // the drawing extends beyond the bitmap
    bool isReady() const;  // memory is fully allocated
  };
  void keepMemory(std::optional<Layer>& of);
  Layer layerAt(const OdGeMatrix3d& placed, bool reachesBeyond);
  void showKept(Pixels& picture, const OdDbEntity& dragged, const OdGeMatrix3d& now);
  bool grow(const OdDbEntity& dragged, double milliseconds);

  uint64_t content_ = 0;
  bool isSlow_ = false, isRough_ = false;
  OdGsView view_;                     // view of the last show()
  uint32_t background_ = 0xFF000000;  // colour behind the picture
  double scale_ = 1;
  std::optional<Layer> whole_, growing_;
  // Exact picture at the last resting position, for objects that don't just move as a rigid whole.
  std::optional<Layer> still_;
  std::vector<Pixels> spare_;  // bitmaps kept for the next drag, since allocating one takes longer than a frame
  int slices_ = 0;
};

// Draws a bitmap with a black background over a picture; black pixels are transparent. White becomes black where the
// picture is bright.
void layOver(Pixels& picture, const Pixels& drawn);
