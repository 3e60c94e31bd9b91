// What all dimensions have in common. A dimension knows what it measures and how it looks; the lines, arrowheads and
// the text that follow from that stand in an unnamed block of its own, which is made anew whenever the dimension
// changes. A free dimension draws, explodes and measures the same parts without a drawing.
#pragma once
#include "annotation/breakable_look.h"
#include "annotation/dimension_overrides.h"
#include "database/follow_up.h"
#include "geometry/point_in_plane.h"

class DimensionDrawing;
struct PlaneImage;

// The parts of a dimension, where they stand in the world.
struct DimensionPicture {
  OdDbEntityArray parts;
  // Which line each part is: 0 and 1 the extension lines, 3 the dimension line, of an ordinate 0 … 2; -1: none.
  std::vector<int> lines;
  OdGePoint3d textPosition;  // the middle of the text
};

class OdDbDimension : public DimensionStyled<OdDbEntity>, public SharingCopy, public BreakableLook {
  ODRX_DECLARE(OdDbDimension)
 public:
  virtual double measurement() const = 0;  // a length in drawing units, times DIMLFAC; an angle in radians
  double lengthFactor() const;             // DIMLFAC as it counts here
  // The contents of the text that stands for the value; `own` is what a user wrote in its place.
  OdResult formatMeasurement(OdString& contents, double value, const OdString& own = {}) const;
  const OdString& dimensionText() const { return text_; }  // empty: the measured text; "<>" stands for it
  OdResult setDimensionText(const OdString& text) { return change(text_, text); }

  OdGePoint3d textPosition() const;
  OdResult setTextPosition(const OdGePoint3d& position) {
    const OdResult result = change(textPosition_, position);  // keeps first what an undo brings back
    return textMoved_ = true, result;
  }
  OdResult useSetTextPosition() { return change(isTextPlaced_, true); }
  OdResult useDefaultTextPosition() { return change(isTextPlaced_, false); }
  bool isUsingDefaultTextPosition() const { return !isTextPlaced_; }
  double textRotation() const { return textRotation_; }  // 0: as the style says
  OdResult setTextRotation(double angle) { return change(textRotation_, angle); }
  int textAttachment() const { return attachment_; }
  double textLineSpacingFactor() const { return spacingFactor_; }

  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;
  double elevation() const override;
  OdResult setElevation(double elevation) override;
  double horizontalRotation() const { return horizontalRotation_; }  // from the UCS X axis to the ECS X axis
  OdResult setHorizontalRotation(double angle) { return change(horizontalRotation_, angle); }

  OdResult recomputeDimBlock(bool force = true);
  OdDbObjectId dimBlockId() const { return block_.id; }
  bool awaitsStyle() const { return styleChanged_; }  // which has changed since the parts were made

  int lineAt(const OdGePoint3d& point) const;  // the nearest of its lines, as breaks number them

  bool isArrowFlipped(int which) const { return flipped_[which != 0]; }  // 0 the first arrowhead, 1 the second
  OdResult setArrowFlipped(int which, bool flipped) { return change(flipped_[which != 0], flipped); }

  // A frame around the text with a label before and a rate behind it.
  enum InspectionFrame { kRound = 1, kAngular = 2, kNoFrame = 4, kLabelShown = 16, kRateShown = 32 };
  bool inspection() const { return inspection_.isOn; }
  OdResult setInspection(bool on) { return change(inspection_.isOn, on); }
  int inspectionFrame() const { return inspection_.frame; }
  OdResult setInspectionFrame(int frame) { return change(inspection_.frame, frame); }
  const OdString& inspectionLabel() const { return inspection_.label; }
  OdResult setInspectionLabel(const OdString& label) { return change(inspection_.label, label); }
  const OdString& inspectionRate() const { return inspection_.rate; }
  OdResult setInspectionRate(const OdString& rate) { return change(inspection_.rate, rate); }

  // What an association keeps in place, by the index of its references. Null: this one has no such point.
  virtual const OdGePoint3d* associationPoint(int index) const = 0;
  virtual OdResult setAssociationPoint(int index, const OdGePoint3d& point) = 0;
  // The measured circle has another centre and radius. False: this dimension measures none.
  virtual bool followCircle(const OdGePoint3d& /*center*/, double /*radius*/) { return false; }
  // The measured points moved; where all went the same way the dimension line and the text may go with them. What was
  // turned over is measured on the other side of its first point.
  struct MovedPoint {
    int index;
    OdGePoint3d point;
  };
  void followPoints(const std::vector<MovedPoint>& moved, bool withLine, bool wasTurned, bool isTurnedOver);
  // After a hand has moved the whole: what it measures is led back, the rest stays where it was put.
  void leadBack(const std::function<void()>& follow);

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // what defines it, then the middle of the text
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  void regenerate() override;
  void copiedFrom(const OdDbObject& source) override;

  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  friend class DimensionDrawing;
  friend struct ScaleLookOf;
  enum Kind { kRotated, kAligned, k2LineAngular, kDiametric, kRadial, k3PointAngular, kOrdinate, kArcLength = 8 };
  // As files number them; some share one.
  virtual Kind kind() const = 0;
  virtual Kind kindIn(int /*fileVersion*/) const { return kind(); }
  // The points that define it. The plane of the dimension goes through the first one, which files hold as group 10.
  virtual std::vector<OdGePoint3d*> points() = 0;
  virtual OdGePoint3d* pointOfLine() { return nullptr; }  // the one that the dimension line goes through
  std::vector<const OdGePoint3d*> points() const;
  virtual void drawParts(DimensionDrawing& drawing) const = 0;
  // Where the dimension line runs and a placed text stands, seen from what is measured; for those that keep it.
  struct Hold {
    double lineDistance = 0, textPart = 0, textOffset = 0;
    double arcPart = 0;  // of an angle, where its arc is held
    int side = 0;        // of the lines that the angle lies between
    double jogPart = 0;  // of the line, where its zigzag is
  };
  virtual Hold hold() const { return {}; }
  virtual void holdOn(const Hold& /*before*/) {}
  virtual void stayOn(const Hold& /*before*/) {}  // the same side alone; the line stays as far out as it is
  virtual void settle() {}                        // brings points that follow from others to their places
  bool isTextJustMoved() const { return textMoved_ && isTextPlaced_; }  // the line may have to follow
  virtual bool hasAxes() const { return false; }                        // that turn with the dimension
  virtual void turn(const OdGeMatrix3d&, const PlaneImage&, const OdGeVector3d& /*oldNormal*/) {}
  virtual const wchar_t* measuredSign() const { return L""; }  // before the number
  virtual bool measuresAngle() const { return false; }
  // What a file has no place for stands in extended data, by name.
  virtual void addRest(OdResBufList& /*items*/) const {}
  virtual void readRest(const OdString& /*name*/, const OdResBuf& /*value*/) {}
  virtual int typeFlags() const { return 0; }  // beside the kind
  virtual void readTypeFlags(int /*flags*/) {}

  template <class T>
  OdResult change(T& field, std::type_identity_t<T> value) {
    lookChanges();
    field = std::move(value);
    return eOk;
  }
  void lookChanges() override;
  double breakSize() const;  // of a gap where another object crosses
  // A setting without a place of its own, in the extended data of the dimension or its style.
  double extraSetting(const wchar_t* application, int variable, double otherwise) const;
  double measurementRead() const { return measurementRead_; }  // as a file told it, 0 when it didn't
  OdGeMatrix3d planeToWorld() const { return OdGeMatrix3d::planeToWorld(normal_); }
  OdGePoint2d inPlane(const OdGePoint3d& point) const;
  OdGePoint3d fromPlane(OdGePoint2d point) const;  // at the height of the dimension

  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void subAppended() override;
  void subErase(bool erasing) override;
  void subClose() override;
  std::unique_ptr<OdDbObject> keptState() const override;
  void restoreState(const OdDbObject& kept) override;
  void modified(const OdDbObject* notifier) override;

 private:
  struct Stored {  // in another form than it is kept
    OdDbObjectId block;
    OdGePoint3d first;
    double measurement = 0;
    std::optional<OdGePoint3d> text{};  // in the plane
    std::optional<int> flags{};
    OdGeVector3d offset{};  // of the block
  };
  template <class Self, class Row>
  static void storedValues(Self& s, Stored& stored, const Row& row);
  const DimensionPicture& picture() const;
  void forEachPart(const std::function<void(const OdDbEntity&)>& visit) const;
  Hold holdBeforeCommand() const;
  OdResult movePoints(const OdArray<int>& indices, const OdGeVector3d& offset, bool byHand);
  void storeParts(const OdDbEntityArray& parts);
  static void completeBlocks(OdDbDatabase* database);
  static const bool registered_;

  // Belongs to the dimension like its id: a copy has none of it.
  struct OwnBlock {
    OdDbObjectId id;
    OwnBlock() = default;
    OwnBlock(const OwnBlock&) {}
    OwnBlock& operator=(const OwnBlock&) { return *this; }
  };
  struct Inspection {
    bool isOn = false;
    int frame = kRound;
    OdString label, rate = L"100%";
  };

  OdString text_;
  PointInPlane textPosition_;
  OdGeVector3d normal_{0, 0, 1};
  double textRotation_ = 0, horizontalRotation_ = 0, spacingFactor_ = 1;
  int attachment_ = 5, spacingStyle_ = 1;
  bool isTextPlaced_ = false;
  bool textMoved_ = false;  // since the parts were made
  bool flipped_[2] = {};
  Inspection inspection_;

  OwnBlock block_;
  bool isStale_ = true;       // the parts are to be made anew
  bool isAsRead_ = false;     // they are those of the file
  bool isBeingRead_ = false;  // from a file: blocks and styles may still be to come
  bool styleChanged_ = false;
  double measurementRead_ = 0;
  mutable std::shared_ptr<const DimensionPicture> picture_;
};
