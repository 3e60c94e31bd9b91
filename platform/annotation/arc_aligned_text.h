// Text aligned to an arc.
#pragma once
#include "database/follow_up.h"
#include "entities/entity.h"
#include "geometry/point_in_plane.h"
#include "graphics/text_style.h"

class OdDbArc;

class OdDbArcAlignedText : public OdDbEntity, public Follower {
  ODRX_CLASS(OdDbArcAlignedText, OdDbEntity)
 public:
  enum TextDirection { kOutwardFromCenter = 1, kInwardToTheCenter = 2 };
  enum TextAlignment { kFit = 1, kLeft = 2, kRight = 3, kCenter = 4 };
  enum TextPosition { kOnConvexSide = 1, kOnConcaveSide = 2 };

  // Lengths are in drawing units; angles are measured from the X axis of the object's plane.
  struct Values {
    OdString text, fontFile, bigFontFile, typeface;
    OdDbObjectId style, arc;
    PointInPlane center;
    double radius = 1, startAngle = 0, endAngle = OdaPI;
    double xScale = 1, textSize = 1, characterSpacing = 0, offsetFromArc = 0, rightOffset = 0, leftOffset = 0;
    bool reversed = false, bold = false, italic = false, underlined = false;
    int charset = 0, pitchAndFamily = 0;
    TextDirection direction = kOutwardFromCenter;
    TextAlignment alignment = kFit;
    TextPosition position = kOnConvexSide;
  };
  const Values& values() const { return values_; }
  OdResult setValues(const Values& values);

  const OdString& textString() const { return values_.text; }
  OdResult setTextString(const OdString& text);
  OdResult setFont(const OdString& face, bool bold, bool italic, int charset, int pitchAndFamily);
  OdResult setFileName(const OdString& name);
  OdResult setBigFontFileName(const OdString& name);
  OdResult setXScale(double factor);
  OdResult setTextPosition(TextPosition position);
  // Attaches the text to the arc, so that it follows its changes; null detaches it.
  OdResult setArcId(OdDbObjectId arc);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;

  OdResult subExplode(OdDbEntityArray& pieces) const override;  // one text for each character
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  // For text attached to an arc, the stretch points of the arc, so that stretching both keeps the text attached.
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  void followUp() override;  // called after the arc has changed; detaches the text if it has moved away from the arc

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void modified(const OdDbObject* arc) override;
  void describe(Facts& facts) const override;

 private:
  struct Letter {
    OdString text;
    OdGePoint3d position;
    double rotation;  // of its baseline
    double width;
  };
  bool liesOn(const OdDbArc& arc) const;
  std::vector<Letter> letters() const;
  OdGiTextStyle letterStyle() const;

  Values values_;
  OdGeVector3d normal_{0, 0, 1};
  bool wasTransformed_ = false;  // in this command
};
