// Pictures in the drawing, and the areas that hide what lies below them.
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

  // The lower left corner and the whole width and height.
  OdResult setOrientation(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v);
  void getOrientation(OdGePoint3d& origin, OdGeVector3d& u, OdGeVector3d& v) const { origin = origin_, u = u_, v = v_; }
  OdGeVector3d normal() const override;
  OdGePoint2d imageSize() const { return size_; }  // in pixels
  // Pixels count to the right and downwards from the upper left corner.
  OdGeMatrix3d pixelToModel() const;

  bool isSetDisplayOpt(DisplayOption option) const { return options_ & option; }
  OdResult setDisplayOpt(DisplayOption option, bool on);

  // In pixels; a rectangle by two opposite corners, a polygon with its first point repeated at the end.
  const OdGePoint2dArray& clipBoundary() const { return clip_; }
  OdResult setClipBoundary(ClipBoundaryType type, const OdGePoint2dArray& points);
  OdResult setClipBoundaryToWholeImage(OdGePoint2d size = {});  // no size: that of the image
  bool isClipped() const { return options_ & kClip && !isWholeImage(); }
  bool isClipInverted() const { return inverted_; }  // the inside is hidden
  OdResult setClipInverted(bool inverted);
  // The outline in the world: that of the clip, else of the image. The first point comes again at the end.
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
  void addFrame(OdArray<std::unique_ptr<OdGeCurve3d>>& curves) const;  // also one that doesn't show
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
  std::unique_ptr<OdDbObject> keptState() const override;  // without the picture that is shown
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
  // Adds a new one to the current space and leaves it open.
  static Opened<OdDbWipeout> append(OdDbObjectId& id);
  bool frame() const;  // whether the drawing shows the frames of its wipeouts
  // The corners that show. One that is pulled gives the area another shape.
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  // Nothing snaps to a frame that doesn't show, or ends there.
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdGePoint2d sizeWithoutFile() const override { return {1, 1}; }
};
