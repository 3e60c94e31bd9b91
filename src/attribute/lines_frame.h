// Drag preview of a multiline attribute: the frame with sample text, and arrows in the directions in which longer text
// extends beyond it.
#pragma once
#include "entities/mtext.h"

class CKvSubattdefCmdMtextFrameEntity final : public OdDbEntity {
 public:
  // `corner` is in the UCS. The sides are parallel to the text.
  explicit CKvSubattdefCmdMtextFrameEntity(const OdGePoint3d& corner) : first_(corner), topLeft_(corner) {}
  // Takes over the text's properties; `rotation` is relative to the UCS.
  void show(const OdDbMText& text, double rotation);
  void dragTo(const OdGePoint3d& corner);

  double width() const { return width_; }
  OdGePoint3d anchor() const;  // attachment point of the text in the UCS

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void drawArrow(OdGiWorldDraw* draw, const OdGePoint3d& edge, const OdGeVector3d& inward, double size) const;

  OdGePoint3d first_, topLeft_;
  OdGeVector3d right_ = OdGeVector3d::kXAxis, up_ = OdGeVector3d::kYAxis;
  double width_ = 0, height_ = 0;
  OdDbMText sample_;
};
