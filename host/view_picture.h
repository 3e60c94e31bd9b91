// Picture of one view of the drawing. Draws only what has come into view or changed. What takes longer than a frame is
// drawn in steps; meanwhile the last picture is shown as a preview, moved and scaled.
#pragma once
#include "drawing_changes.h"
#include "editor/screen_picture.h"
#include "entities/picture.h"

double millisecondsOf(const std::function<void()>& work);

class ViewPicture {
 public:
  static constexpr double oneFrame = 16;  // in milliseconds

  void follow(const SpaceOnScreen& now, const DrawingChanges& changes);
  bool isGrowing() const { return growing_ != nullptr; }
  // Only improves the quality of what is shown already, so it has the lowest priority.
  bool isRefining() const { return growing_ && isFiner_; }
  bool isWaiting() const;  // another turn of the wheel may follow at once, so the preview is enough for a moment
  bool continueDrawing();           // continues the drawing; true if the picture has changed
  const Pixels& shown() const { return preview_.isEmpty() ? drawing_ : preview_; }

 private:
  bool updatePicture();
  bool moveBy(int right, int down);
  bool moveWithin(OdDbObjectId viewport);
  bool redraw(const OdGeExtents3d& places);
  void begin();
  void take();
  void refine();
  void showPreview();

  SpaceOnScreen now_, drawn_, grows_;  // wanted state, state of the finished and of the growing picture
  DrawingChanges changes_;             // since the growing picture was started
  Pixels drawing_, preview_;
  std::unique_ptr<ProgressivePicture> growing_;
  bool isFiner_ = false;  // the growing picture has double size, for antialiasing
  double cost_ = 0, spent_ = 0, shownAt_ = 0;  // in milliseconds: time for the last picture, and for the growing one
  DWORD begun_ = 0;
  // View of the model through the active viewport of a layout.
  struct Through {
    OdDbObjectId viewport;
    OdGsView view;
    int right = 0, down = 0;  // offset since it was drawn, in pixels
  };
  static Through throughViewport(const SpaceOnScreen& space);
  Through through_, growsThrough_;
};
