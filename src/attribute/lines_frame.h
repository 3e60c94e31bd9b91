// The frame of a text of several lines while its corner is dragged, with a sample of the text. Arrows show in which
// direction longer texts grow out of it.
#pragma once
#include "entities/mtext.h"

class CKvSubattdefCmdMtextFrameEntity final : public OdDbEntity {
 public:
  // UCS. The sides run along the text.
  explicit CKvSubattdefCmdMtextFrameEntity(const OdGePoint3d& corner) : first_(corner), topLeft_(corner) {}
  void show(const OdDbMText& text, double rotation);  // its looks; the rotation is that in the UCS
  void dragTo(const OdGePoint3d& corner);

  double width() const { return width_; }
  OdGePoint3d anchor() const;  // where the text hangs by its attachment; UCS

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void drawArrow(OdGiWorldDraw* draw, const OdGePoint3d& edge, const OdGeVector3d& inward, double size) const;

  OdGePoint3d first_, topLeft_;
  OdGeVector3d right_ = OdGeVector3d::kXAxis, up_ = OdGeVector3d::kYAxis;
  double width_ = 0, height_ = 0;
  OdDbMText sample_;
};
