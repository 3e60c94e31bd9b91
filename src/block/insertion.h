// Inserts a block reference interactively: drags it to its position, then asks for scale and rotation. Values that are
// set before aren't asked for.
//
//   CKvInsertBlockRefJig insertion;
//   insertion.setScale({2, 2, 2});
//   insertion.dragInsert(block);
#pragma once
#include "attribute/reference_attributes.h"
#include "blocks/block_reference.h"
#include "core/translation.h"
#include "editor/jig.h"

// Initialises a new reference: plane and rotation from the current UCS, scale from the block's unit, and attributes.
void setUpBlockReference(OdDbBlockReference& reference, OdDbObjectId block, const OdGePoint3d& position);
// Adds it to the current space. For an annotative block, applies the current annotation scale.
OdDbObjectId appendBlockReference(std::unique_ptr<OdDbBlockReference> reference);
// Inserts a reference in place of the objects that were converted to the block.
OdDbObjectId insertBlockInPlace(OdDbObjectId block, const OdGePoint3d& ucsPoint);

// Whether the rest of a line begins with a point or an option letter, and doesn't continue the block name, which may
// contain words such as "end".
bool answersInsertionPoint(std::wstring_view line);

// Prompts of a command for position, scale and rotation of a block that can be scaled freely.
struct InsertionQuestions {
  Text point;
  Keywords pointOptions;
  std::vector<int> order;  // PointOption for each keyword
  Text scales[8];          // for all axes, X, Y and Z, each followed by the variant for the preview only
  Text rotation, previewRotation, noGeographicData;
  bool hasDefaults;    // Enter accepts scale 1 and rotation 0
  bool zKeepsItsSign;  // otherwise answers can't mirror the Z axis
  Text x, xOfThree, y, z, corner, finalRotation;
  Text needsXOrCorner, needsXOrOption, isZero, isTooSmall;
};

class CKvInsertBlockRefJig : public KvEdJig {
 public:
  enum PointOption {
    kAllAxes = 1,  // each of the first eight is followed by its variant for the preview only
    kXAxis = 3,
    kYAxis = 5,
    kZAxis = 7,
    kRotate = 9,
    kPreviewRotate,
    kBasepoint,
    kGeographic
  };

  // Fixed values aren't asked for. The point is in world coordinates; the scale is applied in addition to the unit
  // conversion; the angle is relative to the UCS.
  void setInsertionPoint(const OdGePoint3d& point, bool isFixed = true) {
    point_ = point;
    pointFixed_ = isFixed;
  }
  void setScale(const OdGeScale3d& scale, bool isFixed = true) {
    scale_ = scale;
    scaleFixed_ = isFixed;
  }
  void setRotation(double angle, bool isFixed = true) {
    rotation_ = angle;
    rotationFixed_ = isFixed;
  }
  void suppressUnitsMessage() { printsUnits_ = false; }
  void askValuesInDialog() { asksInDialog_ = true; }  // for attribute values

  // With `explode`, inserts the block's objects and not a reference. Returns RTCAN if nothing was inserted.
  HostStatus dragInsert(OdDbObjectId block, bool explode = false, bool uniform = false);
  OdDbObjectId insertedId() const { return inserted_; }  // null for an exploded block

 protected:
  virtual std::unique_ptr<OdDbBlockReference> createEntity() const { return std::make_unique<OdDbBlockReference>(); }
  virtual void prepared() {}                    // called before the reference is dragged
  virtual bool beforeAppend() { return true; }  // returns false to cancel
  virtual const InsertionQuestions& questions() const;
  // Scale from the corner of a box, dragged or typed. False if it doesn't determine a scale.
  virtual bool takeCorner(const OdString& typed);

  std::unique_ptr<OdDbBlockReference> reference_;
  OdGePoint3d point_, corner_;
  OdGeScale3d scale_, unitScale_;

 private:
  enum Stage { kPoint, kScale, kZScale, kRotation };

  int sampler() override;
  bool update() override {
    place();
    return true;
  }
  OdDbEntity* entity() const override { return reference_.get(); }
  int drag(Stage stage, const OdString& prompt, const OdString& keywords, int controls);

  void prepare(OdDbObjectId block);
  bool place();  // false if the block can't be scaled like that
  void placeAttributes();

  HostStatus askInsertionPoint();
  void useNextBase();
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
  bool explode_ = false, uniform_ = false, printsUnits_ = true, asksInDialog_ = false;
  bool pointFixed_ = false, scaleFixed_ = false, rotationFixed_ = false;
  OdGePoint3d base_;        // base point in block coordinates
  OdGePoint3dArray bases_;  // the block's own base point and the grips of a dynamic block
  size_t chosenBase_ = 0;
  double rotation_ = 0, ucsRotation_ = 0;
  OdString blockName_;
  OdDbObjectId inserted_;
};
