// Images in a drawing, and wipeouts, which hide what is below them.
#pragma once
#include "entities/entity.h"
#include "images/picture_colors.h"

class OdDbRasterImageDef;

class OdDbImage : public OdDbEntity {
  ODRX_DECLARE(OdDbImage)
};

class OdDbRasterImage : public OdDbImage {
  ODRX_CLASS(OdDbRasterImage, OdDbImage)
 public:
  enum DisplayOption { kShow = 1, kShowUnAligned = 2, kClip = 4, kTransparent = 8 };
  enum ClipBoundaryType { kInvalid = 0, kRect = 1, kPoly = 2 };

  OdDbObjectId imageDefId() const { return definition_; }
  OdResult setImageDefId(OdDbObjectId definition);

  // Lower left corner, and vectors along the whole width and height.
  OdResult setOrientation(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v);
  void getOrientation(OdGePoint3d& origin, OdGeVector3d& u, OdGeVector3d& v) const {
    origin = origin_;
    u = u_;
    v = v_;
  }
  OdGeVector3d normal() const override;
  OdGePoint2d imageSize() const { return size_; }  // in pixels
  // Pixel coordinates start at the upper left corner, y downwards.
  OdGeMatrix3d pixelToModel() const;

  bool isSetDisplayOpt(DisplayOption option) const { return options_ & option; }
  OdResult setDisplayOpt(DisplayOption option, bool on);

  // In pixels. A rectangle consists of two opposite corners; a polygon repeats its first point at the end.
  const OdGePoint2dArray& clipBoundary() const { return clip_; }
  OdResult setClipBoundary(ClipBoundaryType type, const OdGePoint2dArray& points);
  OdResult setClipBoundaryToWholeImage(OdGePoint2d size = {});  // default: the size of the image
  bool isClipped() const { return options_ & kClip && !isWholeImage(); }
  bool isClipInverted() const { return inverted_; }  // hides the inside instead of the outside
  OdResult setClipInverted(bool inverted);
  // Outline in world coordinates: the clip boundary, or the image frame if there is none. Closed: repeats the first
  // point.
  OdResult getVertices(OdGePoint3dArray& points) const;

  int brightness() const { return brightness_; }
  int contrast() const { return contrast_; }
  int fade() const { return fade_; }
  OdResult setBrightness(int percent) { return setPercent(brightness_, percent); }
  OdResult setContrast(int percent) { return setPercent(contrast_, percent); }
  OdResult setFade(int percent) { return setPercent(fade_, percent); }

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  void addFrame(OdArray<std::unique_ptr<OdGeCurve3d>>& curves) const;  // even if it is invisible
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void subAppended() override;
  void subErase(bool erasing) override;
  std::unique_ptr<OdDbObject> keptState() const override;  // without cached pixels
  virtual OdGePoint2d sizeWithoutFile() const { return {100, 100}; }

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, OdGePoint2dArray& clip, std::optional<bool>& isClipping, const Row& row);
  bool isWholeImage() const;
  OdResult setPercent(int& which, int percent);

  OdDbObjectId definition_, reactor_;
  OdGePoint3d origin_;
  OdGeVector3d u_{1, 0, 0}, v_{0, 1, 0};
  OdGePoint2d size_{1, 1};
  OdGePoint2dArray clip_;
  ClipBoundaryType clipType_ = kRect;
  int options_ = kShow | kShowUnAligned;
  int brightness_ = 50, contrast_ = 50, fade_ = 0;
  bool inverted_ = false;
  mutable ColoredPicture colored_;
};

class OdDbWipeout : public OdDbRasterImage {
  ODRX_CLASS(OdDbWipeout, OdDbRasterImage)
 public:
  OdDbWipeout();
  // Adds a new wipeout to the current space and returns it open for write.
  static Opened<OdDbWipeout> append(OdDbObjectId& id);
  bool frame() const;  // whether the drawing shows wipeout frames
  // The grips are the vertices of the outline; moving one changes the shape.
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  // Invisible frames are no boundaries and offer no object snaps.
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdGePoint2d sizeWithoutFile() const override { return {1, 1}; }
};
