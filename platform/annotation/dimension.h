// Base class of all dimensions. A dimension stores what it measures and its settings. The resulting lines, arrowheads
// and text are generated into an anonymous block, which is recreated whenever the dimension changes. A dimension
// outside a drawing generates the same parts when it is drawn or exploded.
#pragma once
#include "annotation/breakable_look.h"
#include "annotation/dimension_overrides.h"
#include "core/at_start.h"
#include "database/follow_up.h"
#include "geometry/point_in_plane.h"

class DimensionDrawing;
struct PlaneImage;

// The generated parts of a dimension in world coordinates.
struct DimensionPicture {
  OdDbEntityArray parts;
  // The line number of each part, as used by breaks: 0 and 1 extension lines, 3 dimension line; 0 to 2 for ordinate
  // dimensions; -1 for other parts.
  std::vector<int> lines;
  OdGePoint3d textPosition;  // centre of the text
  OdGePoint3dArray tips;     // of the arrowheads
};

class OdDbDimension : public DimensionStyled<OdDbEntity>, public SharingCopy, public BreakableLook {
  ODRX_DECLARE(OdDbDimension)
 public:
  virtual double measurement() const = 0;  // a length in drawing units times DIMLFAC, or an angle in radians
  double lengthFactor() const;             // effective DIMLFAC
  // Formats a value as text contents. `own` is the user's text override.
  OdResult formatMeasurement(OdString& contents, double value, const OdString& own = {}) const;
  // User's text override: empty for the measured value, for which "<>" is a placeholder.
  const OdString& dimensionText() const { return text_; }
  OdResult setDimensionText(const OdString& text) { return change(text_, text); }

  OdGePoint3d textPosition() const;
  OdResult setTextPosition(const OdGePoint3d& position) {
    const OdResult result = change(textPosition_, position);  // saves the undo state, so it must come first
    textMoved_ = true;
    return result;
  }
  OdResult useSetTextPosition() { return change(isTextPlaced_, true); }
  OdResult useDefaultTextPosition() { return change(isTextPlaced_, false); }
  bool isUsingDefaultTextPosition() const { return !isTextPlaced_; }
  double textRotation() const { return textRotation_; }  // 0: determined by the style
  OdResult setTextRotation(double angle) { return change(textRotation_, angle); }
  int textAttachment() const { return attachment_; }
  double textLineSpacingFactor() const { return spacingFactor_; }

  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;
  double elevation() const override;
  OdResult setElevation(double elevation) override;
  double horizontalRotation() const { return horizontalRotation_; }  // angle from the UCS X axis to the ECS X axis
  OdResult setHorizontalRotation(double angle) { return change(horizontalRotation_, angle); }

  OdResult recomputeDimBlock(bool force = true);
  OdDbObjectId dimBlockId() const { return block_.id; }
  bool awaitsStyle() const { return styleChanged_; }  // the style has changed since the parts were generated

  int lineAt(const OdGePoint3d& point) const;  // number of the nearest line, as used by breaks

  bool isArrowFlipped(int which) const { return flipped_[which != 0]; }  // 0 for the first arrowhead, 1 for the second
  OdResult setArrowFlipped(int which, bool flipped) { return change(flipped_[which != 0], flipped); }

  // Inspection dimensions have a frame with a label before the text and a rate after it.
  enum InspectionFrame { kRound = 1, kAngular = 2, kNoFrame = 4, kLabelShown = 16, kRateShown = 32 };
  bool inspection() const { return inspection_.isOn; }
  OdResult setInspection(bool on) { return change(inspection_.isOn, on); }
  int inspectionFrame() const { return inspection_.frame; }
  OdResult setInspectionFrame(int frame) { return change(inspection_.frame, frame); }
  const OdString& inspectionLabel() const { return inspection_.label; }
  OdResult setInspectionLabel(const OdString& label) { return change(inspection_.label, label); }
  const OdString& inspectionRate() const { return inspection_.rate; }
  OdResult setInspectionRate(const OdString& rate) { return change(inspection_.rate, rate); }

  // The defining points that an association can control, by reference index. Null if there is no such point.
  virtual const OdGePoint3d* associationPoint(int index) const = 0;
  virtual OdResult setAssociationPoint(int index, const OdGePoint3d& point) = 0;
  // Updates the dimension after the measured circle has changed. Returns false if it doesn't measure a circle.
  virtual bool followCircle(const OdGePoint3d& /*center*/, double /*radius*/) { return false; }
  // Updates the dimension after measured points have moved. If all moved in the same way, dimension line and text can
  // be moved with them (withLine). If the geometry was mirrored, the dimension line changes to the other side.
  struct MovedPoint {
    int index;
    OdGePoint3d point;
  };
  void followPoints(const std::vector<MovedPoint>& moved, bool withLine, bool wasTurned, bool isTurnedOver);
  // For dimensions moved by the user: `follow` restores the measured points, while dimension line and text stay
  // where they were moved to.
  void restoreMeasuredPoints(const std::function<void()>& follow);

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // the defining points, then the centre of the text
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  using DimensionStyled::setDimstyleData;
  void getDimstyleData(OdDbDimStyleTableRecord& record) const override;
  OdResult setDimstyleData(const OdDbDimStyleTableRecord& record) override;
  void regenerate() override;
  void setAnnotationSize(double size) override;  // parts from the file already have it
  void copiedFrom(const OdDbObject& source) override;

  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  friend class DimensionDrawing;
  friend struct ScaleRepresentationOf;
  enum Kind { kRotated, kAligned, k2LineAngular, kDiametric, kRadial, k3PointAngular, kOrdinate, kArcLength = 8 };
  // Type numbers in files; some types share a number.
  virtual Kind kind() const = 0;
  virtual Kind kindIn(int /*fileVersion*/) const { return kind(); }
  // The defining points. The first one determines the elevation; files store it as group 10.
  virtual std::vector<OdGePoint3d*> points() = 0;
  // The point that determines the position of the dimension line.
  virtual OdGePoint3d* pointOfLine() { return nullptr; }
  std::vector<const OdGePoint3d*> points() const;
  virtual void drawParts(DimensionDrawing& drawing) const = 0;
  // Position of the dimension line and text relative to the measured points, to restore it after these have moved.
  struct RelativePlacement {
    double lineDistance = 0, textPart = 0, textOffset = 0;
    double arcPart = 0;  // for angular dimensions: position of the arc point within the angle
    int side = 0;        // for angular dimensions: which of the angles between the lines is measured
    double jogPart = 0;  // relative position of the jog on the dimension line
  };
  virtual RelativePlacement relativePlacement() const { return {}; }
  virtual void restorePlacement(const RelativePlacement& /*before*/) {}
  virtual void restoreSide(const RelativePlacement& /*before*/) {}  // only restores the side, not the distance
  virtual void updateDerivedPoints() {}                             // updates derived points
  // The dimension line may have to follow the text.
  bool isTextJustMoved() const { return textMoved_ && isTextPlaced_; }
  // Depends on axes, which are rotated with the dimension.
  virtual bool hasAxes() const { return false; }
  virtual void turn(const OdGeMatrix3d&, const PlaneImage&, const OdGeVector3d& /*oldNormal*/) {}
  virtual const wchar_t* measuredSign() const { return L""; }  // prefix of the value, like R
  virtual bool measuresAngle() const { return false; }
  // Properties without a group of their own are stored as named values in extended data.
  virtual void addRest(OdResBufList& /*items*/) const {}
  virtual void readRest(const OdString& /*name*/, const OdResBuf& /*value*/) {}
  virtual int typeFlags() const { return 0; }  // flags added to the type number
  virtual void readTypeFlags(int /*flags*/) {}

  template <class T>
  OdResult change(T& field, std::type_identity_t<T> value) {
    lookChanges();
    field = std::move(value);
    return eOk;
  }
  void lookChanges() override;
  double breakSize() const;  // size of gaps at crossing objects
  // A setting that has no dimension variable and is stored in the extended data of the dimension or its style.
  double extraSetting(const wchar_t* application, int variable, double otherwise) const;
  double measurementRead() const { return measurementRead_; }  // from a file; 0 if it was missing
  OdGeMatrix3d planeToWorld() const { return OdGeMatrix3d::planeToWorld(normal_); }
  OdGePoint2d inPlane(const OdGePoint3d& point) const;
  OdGePoint3d fromPlane(OdGePoint2d point) const;  // at the elevation of the dimension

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
  struct Stored {  // values that are stored in another form than in memory
    OdDbObjectId block;
    OdGePoint3d first;
    double measurement = 0;
    std::optional<OdGePoint3d> text{};  // in plane coordinates
    std::optional<int> flags{};
    OdGeVector3d offset{};  // position of the block
  };
  template <class Self, class Row>
  static void storedValues(Self& s, Stored& stored, const Row& row);
  const DimensionPicture& picture() const;
  void forEachPart(const std::function<void(const OdDbEntity&)>& visit) const;
  RelativePlacement placementBeforeCommand() const;
  OdResult movePoints(const OdArray<int>& indices, const OdGeVector3d& offset, bool byHand);
  void storeParts(const OdDbEntityArray& parts);
  static void completeBlocks(OdDbDatabase* database);
  static const AtStart registered_;

  // The block belongs to this dimension only, so it isn't copied.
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
  bool textMoved_ = false;  // since the parts were generated
  bool flipped_[2] = {};
  Inspection inspection_;

  OwnBlock block_;
  bool isStale_ = true;       // the parts have to be regenerated
  bool isBeingRead_ = false;  // blocks and styles may not have been read yet
  bool styleChanged_ = false;
  OdDbObjectId layerAsRead_;  // layer of the dimension while its parts are those from the file; otherwise null
  double measurementRead_ = 0;
  OdGeVector3d offsetRead_;  // of the dimension from its parts in the file, which copies may share
  mutable std::shared_ptr<const DimensionPicture> picture_;
};
