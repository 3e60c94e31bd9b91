// An underlay: a page of another file, placed in the drawing.
#pragma once
#include "entities/entity.h"

class OdDbUnderlayDefinition;
enum class PageState;

struct OdUnderlayLayer {
  OdString name;
  bool isOn = true;
};

class OdDbUnderlayReference : public OdDbEntity {
  ODRX_DECLARE(OdDbUnderlayReference)
 public:
  OdDbObjectId definitionId() const { return definition_; }
  OdResult setDefinitionId(OdDbObjectId id);

  const OdGePoint3d& position() const { return position_; }
  OdResult setPosition(const OdGePoint3d& position);
  const OdGeScale3d& scaleFactors() const { return scale_; }
  // The scale factor at which the page has its real size: pages are measured in inches or millimetres.
  double realSize() const;
  OdResult setScaleFactors(const OdGeScale3d& scale);
  double rotation() const { return rotation_; }  // within the plane of the normal
  OdResult setRotation(double angle);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;
  OdGeMatrix3d transform() const;  // page units to world

  // In page units: empty, two opposite corners of a rectangle, or a polygon.
  const OdGePoint2dArray& clipBoundary() const { return clip_; }
  OdResult setClipBoundary(const OdGePoint2dArray& points);
  OdResult generateClipBoundaryFromPline(OdDbObjectId polyline);  // eInvalidInput if the area is zero
  bool isClipped() const { return flags_ & kClipped; }
  OdResult setIsClipped(bool on) { return setFlag(kClipped, on); }
  bool isClipInverted() const { return flags_ & kInverted; }  // hides the inside instead of the outside
  OdResult setClipInverted(bool on) { return setFlag(kInverted, on); }
  OdResult getVertices(OdGePoint3dArray& points) const;  // closed outline in world coordinates

  bool isOn() const { return flags_ & kShown; }
  int fade() const { return fade_; }
  int contrast() const { return contrast_; }
  OdResult setFade(int percent);
  OdResult setContrast(int percent);
  bool isAdjustedToBackground() const { return flags_ & kAdjusted; }  // inverts dark colours on a dark background
  bool isMonochrome() const { return flags_ & kMonochrome; }
  OdResult setIsMonochrome(bool on) { return setFlag(kMonochrome, on); }

  // The layers of the file, with their on/off state for this reference.
  std::vector<OdUnderlayLayer> layers() const;
  OdResult setUnderlayLayer(int index, const OdUnderlayLayer& layer);
  std::vector<OdString> layersOff() const;  // switched off by the user, including ones now missing in the file

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdDbUnderlayReference() = default;
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  enum Flag { kClipped = 1, kShown = 2, kMonochrome = 4, kAdjusted = 8, kInverted = 16 };
  OdResult setFlag(Flag flag, bool on);
  OdGePoint2dArray outline() const;  // page frame or clip boundary, in page units
  bool isFrameShown(bool isPlotted) const;
  PageState drawPage(OdGiWorldDraw& draw) const;
  bool awaitsFile() const;

  OdDbObjectId definition_;
  OdGePoint3d position_;
  OdGeScale3d scale_;
  double rotation_ = 0;
  OdGeVector3d normal_{0, 0, 1};
  int flags_ = kShown | kAdjusted;
  int contrast_ = 100, fade_ = 0;
  OdGePoint2dArray clip_;
};

class OdDbPdfReference : public OdDbUnderlayReference {
  ODRX_CLASS(OdDbPdfReference, OdDbUnderlayReference)
};
class OdDbDwfReference : public OdDbUnderlayReference {
  ODRX_CLASS(OdDbDwfReference, OdDbUnderlayReference)
};
class OdDbDgnReference : public OdDbUnderlayReference {
  ODRX_CLASS(OdDbDgnReference, OdDbUnderlayReference)
};
