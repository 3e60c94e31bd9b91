// Lets the user draw a clipping boundary on an image or underlay. Coordinates are relative to the image, and limited to
// its area.
#pragma once
#include "core/translation.h"
#include "database/id.h"
#include "geometry/matrix.h"

class ClipDrawing {
 public:
  ClipDrawing(OdDbObjectId picture, const OdGeMatrix3d& toWorld, const OdGePoint2d& least, const OdGePoint2d& most)
      : picture_(picture), toWorld_(toWorld), least_(least), most_(most) {}

  OdGePoint2d onPicture(const OdGePoint3d& world) const;  // projects along the view direction and clamps to the image

  // These return a KvEdJig::DragStatus.
  int askFirst(const OdString& prompt, OdGePoint2d& corner) const;
  int askOpposite(const OdGePoint2d& first, const OdString& prompt, OdGePoint2d& corner) const;
  static bool hasArea(const OdGePoint2d& first, const OdGePoint2d& opposite);

  struct PolygonTexts {
    Text first, next, nextOrClose, incomplete;
  };
  // At least three corners; returns false on Esc.
  bool askPolygon(const PolygonTexts& texts, OdGePoint2dArray& corners) const;

 private:
  int ask(const OdGePoint2dArray& before, bool isRectangle, const OdString& prompt, const OdString& keywords,
          OdGePoint2d& corner) const;

  const OdDbObjectId picture_;
  const OdGeMatrix3d toWorld_;
  const OdGePoint2d least_, most_;
};
