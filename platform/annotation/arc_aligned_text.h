// Letters that stand on an arc.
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

  // Lengths are drawing units, angles count from the X axis that belongs to the normal.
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
  OdResult setArcId(OdDbObjectId arc);  // follows the arc from now on; null: stands alone
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;

  OdResult subExplode(OdDbEntityArray& pieces) const override;  // a text for each letter
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  // On an arc that it follows those of the arc: what pulls this into another shape doesn't tear the text off.
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  void followUp() override;  // the arc may have changed; a text that left it no longer follows it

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
