// Placing a reference of a block: dragged to its point, scaled and turned, with whatever is known already left out.
//
//   CKvInsertBlockRefJig insertion;
//   insertion.setScale({2, 2, 2});
//   insertion.dragInsert(block);
#pragma once
#include "attribute/reference_attributes.h"
#include "blocks/block_reference.h"
#include "core/translation.h"
#include "editor/jig.h"

// A free one takes its plane and turn from the current UCS, its size from the units of the block, and gets attributes.
void setUpBlockReference(OdDbBlockReference& reference, OdDbObjectId block, const OdGePoint3d& position);
// Into the current space. One of an annotative block shows at the current scale.
OdDbObjectId appendBlockReference(std::unique_ptr<OdDbBlockReference> reference);
// A finished one where objects have become a block.
OdDbObjectId insertBlockInPlace(OdDbObjectId block, const OdGePoint3d& ucsPoint);

// Whether the rest of a line begins with a point or the letter of an option, rather than with more of the block's name,
// which may hold words such as "end".
bool answersInsertionPoint(std::wstring_view line);

// What a command asks for on the way to the point, scale and rotation of a block that may be scaled freely.
struct InsertionQuestions {
  Text point;
  Keywords pointOptions;
  std::vector<int> order;  // what each of these words means: a PointOption
  Text scales[8];          // of all axes, X, Y and Z, each followed by its form that only shows
  Text rotation, previewRotation, noGeographicData;
  bool hasDefaults;    // Enter takes 1 and the direction of 0 there
  bool zKeepsItsSign;  // else no answer mirrors it
  Text x, xOfThree, y, z, corner, finalRotation;
  Text needsXOrCorner, needsXOrOption, isZero, isTooSmall;
};

class CKvInsertBlockRefJig : public KvEdJig {
 public:
  enum PointOption {
    kAllAxes = 1,  // each of the first eight is followed by its form that only shows
    kXAxis = 3,
    kYAxis = 5,
    kZAxis = 7,
    kRotate = 9,
    kPreviewRotate,
    kBasepoint,
    kGeographic
  };

  // Fixed values aren't asked for. The point is in the WCS; the scale counts beside the units, the angle from the UCS.
  void setInsertionPoint(const OdGePoint3d& point, bool isFixed = true) { point_ = point, pointFixed_ = isFixed; }
  void setScale(const OdGeScale3d& scale, bool isFixed = true) { scale_ = scale, scaleFixed_ = isFixed; }
  void setRotation(double angle, bool isFixed = true) { rotation_ = angle, rotationFixed_ = isFixed; }
  void suppressUnitsMessage() { tellsUnits_ = false; }
  void askValuesInDialog() { asksInDialog_ = true; }  // those of attributes

  // Exploded: the parts come into the drawing instead of a reference. RTNORM, or RTCAN when nothing was inserted.
  HostStatus dragInsert(OdDbObjectId block, bool explode = false, bool uniform = false);
  OdDbObjectId insertedId() const { return inserted_; }  // null for parts

 protected:
  virtual std::unique_ptr<OdDbBlockReference> createEntity() const { return std::make_unique<OdDbBlockReference>(); }
  virtual void prepared() {}                    // the reference is there, and will be dragged
  virtual bool beforeAppend() { return true; }  // false: it isn't wanted any more
  virtual const InsertionQuestions& questions() const;
  // The scale of a box, dragged or with its corner typed. False when that says nothing about a scale.
  virtual bool takeCorner(const OdString& typed);

  std::unique_ptr<OdDbBlockReference> reference_;
  OdGePoint3d point_, corner_;
  OdGeScale3d scale_, unitScale_;

 private:
  enum Stage { kPoint, kScale, kZScale, kRotation };

  int sampler() override;
  bool update() override { return place(), true; }
  OdDbEntity* entity() const override { return reference_.get(); }
  int drag(Stage stage, const OdString& prompt, const OdString& keywords, int controls);

  void prepare(OdDbObjectId block);
  bool place();  // false: it can't be scaled like that
  void placeAttributes();

  HostStatus askInsertionPoint();
  HostStatus takePointOption(int option);
  HostStatus askScaleOption(int option);
  HostStatus askRotationOption(bool isPreview);
  HostStatus pickBasePoint();
  HostStatus askUniformScale();
  HostStatus askFreeScale();
  double zScale(double given) const { return questions().zKeepsItsSign ? given : std::abs(given); }
  bool acceptXScale(int status, bool allAxes, bool& isCorner);
  HostStatus askYScale();
  HostStatus askZScale();
  HostStatus askRotation();
  HostStatus askForParts();
  HostStatus finish();
  HostStatus insertParts();
  HostStatus enterAttributes();

  Stage stage_ = kPoint;
  bool explode_ = false, uniform_ = false, tellsUnits_ = true, asksInDialog_ = false;
  bool pointFixed_ = false, scaleFixed_ = false, rotationFixed_ = false;
  OdGePoint3d base_;  // what lies on the point, in the coordinates of the block
  double rotation_ = 0, ucsRotation_ = 0;
  OdString blockName_;
  OdDbObjectId inserted_;
};
