// Single-line text.
#pragma once
#include "entities/entity.h"
#include "geometry/point_in_plane.h"

class OdGiTextStyle;
struct TextShape;

class OdDbText : public OdDbEntity {
  ODRX_CLASS(OdDbText, OdDbEntity)
 public:
  enum HorizontalMode { kLeft = 0, kCenter = 1, kRight = 2, kAligned = 3, kMiddle = 4, kFit = 5 };
  enum VerticalMode { kBaseline = 0, kBottom = 1, kVerticalMiddle = 2, kTop = 3 };

  OdDbText() = default;
  OdDbText(const OdGePoint3d& position, const OdString& text, OdDbObjectId style = {}, double height = 0,
           double rotation = 0);

  const OdString& textString() const { return text_; }  // including control codes
  virtual OdResult setTextString(const OdString& text);

  // In world coordinates. Left-aligned baseline text is defined by its position. For all other alignments the alignment
  // point is fixed, and the position is calculated from the size of the text. Aligned and fit text runs from the
  // position to the alignment point.
  OdGePoint3d position() const;
  OdResult setPosition(const OdGePoint3d& point);
  OdGePoint3d alignmentPoint() const { return alignment_; }
  OdResult setAlignmentPoint(const OdGePoint3d& point);
  bool isDefaultAlignment() const { return horizontal_ == kLeft && vertical_ == kBaseline; }
  HorizontalMode horizontalMode() const { return horizontal_; }
  OdResult setHorizontalMode(HorizontalMode mode);
  VerticalMode verticalMode() const { return vertical_; }
  OdResult setVerticalMode(VerticalMode mode);

  double height() const;
  OdResult setHeight(double height);
  double rotation() const;  // from the ECS X axis
  OdResult setRotation(double angle);
  double oblique() const { return oblique_; }
  OdResult setOblique(double angle);
  double widthFactor() const;
  OdResult setWidthFactor(double factor);
  bool isMirroredInX() const { return mirroredInX_; }  // backwards
  bool isMirroredInY() const { return mirroredInY_; }  // upside down
  OdResult mirrorInX(bool on);
  OdResult mirrorInY(bool on);
  OdDbObjectId textStyle() const { return style_; }
  OdResult setTextStyle(OdDbObjectId id);  // only changes the font
  OdResult useTextStyle(OdDbObjectId id);  // with width factor, oblique angle and direction
  double thickness() const override { return thickness_; }
  OdResult setThickness(double thickness) override;
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;  // keeps the points in world coordinates

  // Recalculates the dependent point at once. Reading it does so, too.
  OdResult adjustAlignment(OdDbDatabase* database = nullptr);
  // Top left, top right, bottom left, bottom right.
  void getBoundingPoints(OdGePoint3dArray& corners) const;
  // The centre of a box with the text's length and height. Unlike the bounding points it doesn't depend on the shapes of
  // the letters, so texts in a row have theirs in a row, too.
  OdGePoint3d middle() const;
  // The text style combined with this text's own height, width factor, oblique angle and mirroring.
  OdGiTextStyle drawnStyle() const;

  void setDatabaseDefaults(OdDbDatabase* database = nullptr, bool doSubents = false) override;
  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  void regenerate() override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void subClose() override;
  void describe(Facts& facts) const override;
  virtual const OdString& shownText() const { return text_; }  // attribute definitions show their tag
  virtual int verticalModeGroup() const { return 73; }
  void takeVerticalMode(int mode);  // from a file

 private:
  template <class T>
  OdResult change(T& field, std::type_identity_t<T> value);
  double stored(double value) const;
  void settle() const;  // calculates what depends on the alignment point and the size of the text
  OdGeVector3d xDirection() const;
  void reflect(const OdGeMatrix3d& matrix);

  OdString text_;
  mutable PointInPlane position_;
  PointInPlane alignment_;
  OdGeVector3d normal_{0, 0, 1};
  double oblique_ = 0, thickness_ = 0;
  mutable double height_ = 0, rotation_ = 0, widthFactor_ = 1;
  OdDbObjectId style_;
  HorizontalMode horizontal_ = kLeft;
  VerticalMode vertical_ = kBaseline;
  bool mirroredInX_ = false, mirroredInY_ = false;
  mutable bool settled_ = true;
  mutable int settledStyles_ = 0;  // revision of the text styles for which it was calculated
  // For aligned and fit text: the height or width factor from the file, and the one calculated here with a possibly
  // different font. The file's value is written back until the text is edited.
  struct {
    double value = 0, fitted = 0;
  } mutable ofFile_;
};
