// One view of the drawing on the screen. Only what comes into sight or has changed is drawn again. What takes longer
// than a frame grows bit by bit; until it is there the last picture stands for it, as the view has moved since.
#pragma once
#include "drawing_changes.h"
#include "editor/screen_picture.h"
#include "entities/picture.h"

double millisecondsOf(const std::function<void()>& work);

class ViewPicture {
 public:
  static constexpr double oneFrame = 16;  // milliseconds

  void follow(const SpaceOnScreen& now, const DrawingChanges& changes);
  bool isGrowing() const { return growing_ != nullptr; }
  bool isRefining() const { return growing_ && isFiner_; }  // what is shown already: all else goes before
  bool isWaiting() const;  // there may be another turn of the wheel at once: the last picture will do for a moment
  bool drawOn();           // a part of what grows; true: it looks different
  const Pixels& shown() const { return standIn_.isEmpty() ? drawing_ : standIn_; }

 private:
  bool catchUp();
  bool moveBy(int right, int down);
  bool moveWithin(OdDbObjectId viewport);
  bool redraw(const OdGeExtents3d& places);
  void begin();
  void take();
  void refine();
  void showMeanwhile();

  SpaceOnScreen now_, drawn_, grows_;  // what is wanted, and what the two pictures show
  DrawingChanges changes_;             // since the last one was begun
  Pixels drawing_, standIn_;
  std::unique_ptr<GrowingPicture> growing_;
  bool isFiner_ = false;  // what grows, than it will be shown
  double cost_ = 0, spent_ = 0, shownAt_ = 0;  // milliseconds: for the last one, and for what grows
  DWORD begun_ = 0;
  // How the viewport shows the model that one works in on a sheet.
  struct Through {
    OdDbObjectId viewport;
    OdGsView view;
    int right = 0, down = 0;  // moved since it was drawn, in pixels
  };
  static Through throughViewport(const SpaceOnScreen& space);
  Through through_, growsThrough_;
};
