// Prompts of all dimension commands: for points, and for the position of the dimension, which follows the cursor. At
// each prompt the user can type the name of a dimension variable, with or without DIM, to change it.
#pragma once
#include <functional>
#include <optional>

#include "core/translation.h"
#include "editor/jig.h"
#include "editor/snap.h"

class OdDbDimension;

// Prompts for a point in world coordinates. A typed distance is measured towards the cursor, from `base` or else from
// LASTPOINT. Returns RTNORM, RTNONE on Enter, or RTCAN.
// `touched` gets a perpendicular or tangent snap, which is resolved once the next point is known.
HostStatus getDimPoint(const OdGePoint3d* base, const OdString& prompt, OdGePoint3d& point,
                       DeferredSnap* touched = nullptr);
HostStatus getDimAngle(const OdString& prompt, double& angle);  // relative to the X axis of the UCS

// These handle the options for the text. On RTCAN the dimension is unchanged.
HostStatus getDimText(const OdString& prompt, OdString& text);  // on the command line
HostStatus promptDimText(OdDbDimension& dimension);  // on the command line, with the measured value as default
HostStatus promptDimTextAngle(OdDbDimension& dimension);
HostStatus editDimTextInPlace(OdDbDimension& dimension);
OdString measuredText(const OdDbDimension& dimension);  // as shown in messages

extern const Text invalidPoint;
extern const Keywords dimTextOptions;  // "Mtext Text Angle"

class CKvCommonDimJig final : public KvEdJig {
 public:
  // Adjusts the dimension to the cursor position in world coordinates.
  using Follow = std::function<void(const OdGePoint3d&)>;
  using SetUp = std::function<void()>;  // applies the style again after a variable has changed
  CKvCommonDimJig(OdDbDimension& dimension, Follow follow, SetUp setUp = {})
      : dimension_(dimension), follow_(std::move(follow)), setUp_(std::move(setUp)) {}

  // Base point for ortho and polar tracking, in world coordinates.
  void setBase(const OdGePoint3d& base) { base_ = base; }

  // Drags the dimension until the user enters something that the caller has to handle: kNormal for a point, kNull for
  // Enter, kCancel, or the index of a keyword. The options Mtext, Text and Angle are handled here. `textOption` is the
  // index of the first of them in the list, or 0 if the list lacks them.
  int ask(const OdString& prompt, const OdString& keywords, int textOption = 1);
  const OdGePoint3d& point() const { return point_; }
  bool hasOwnText() const { return hasOwnText_; }  // the user has chosen Mtext or Text

 private:
  int sampler() override { return base_ ? acquirePoint(point_, *base_) : acquirePoint(point_); }
  bool update() override {
    follow_(point_);
    return true;
  }
  OdDbEntity* entity() const override;

  OdDbDimension& dimension_;
  Follow follow_;
  SetUp setUp_;
  std::optional<OdGePoint3d> base_;
  OdGePoint3d point_;
  bool hasOwnText_ = false;
};
