// The picture of what is dragged. What takes longer to draw than the hand waits is drawn bit by bit, and as far as it
// is there it follows the hand: moved, turned and scaled as the objects are. When the hand rests they are drawn anew
// where they are then.
#pragma once
#include <optional>

#include "entities/gradual_drawing.h"
#include "geometry/matrix.h"
#include "graphics/hairline.h"
#include "graphics/view.h"

class OdDbEntity;

class DraggedPicture {
 public:
  void show(Pixels& picture, const OdGsView& view, const OdDbEntity& dragged, uint32_t background = 0xFF000000);
  void forget();                             // nothing is dragged
  bool isRough() const { return isRough_; }  // not all shows yet, or not as it will look
  bool refine(const OdDbEntity& dragged);    // a part of that, while the hand rests; true: it looks different

 private:
  struct Layer {
    OdGsView view;  // reaches beyond the window
    OdGeMatrix3d placed;
    Pixels pixels;
    uint64_t change = 0;  // as the objects were after this one; 0: as they lay, under the transform
    PixelBox drawn{};     // nothing lies outside of it
    bool isTrue = false;
    GradualDrawing drawing{};

    bool isCut() const;    // something lies at its edge
    bool isReady() const;  // to be drawn on
  };
  void keepMemory(std::optional<Layer>& of);
  Layer layerAt(const OdGeMatrix3d& placed, bool reachesBeyond);
  void showKept(Pixels& picture, const OdDbEntity& dragged, const OdGeMatrix3d& now);
  bool grow(const OdDbEntity& dragged, double milliseconds);

  uint64_t content_ = 0;
  bool isSlow_ = false, isRough_ = false;
  OdGsView view_;                     // as shown last
  uint32_t background_ = 0xFF000000;  // of what it is drawn onto
  double scale_ = 1;
  std::optional<Layer> whole_, growing_;
  std::optional<Layer> still_;  // at the last place where the hand rested, of what doesn't keep its shape
  std::vector<Pixels> spare_;   // fresh memory takes longer than a frame: some is kept for the next drag
  int slices_ = 0;
};

// Lays what was drawn on black over a picture. What is white turns dark where the picture is bright.
void layOver(Pixels& picture, const Pixels& drawn);
