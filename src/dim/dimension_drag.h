// What all dimension commands ask: points, and where the dimension goes while it follows the cursor. At each of these
// prompts the name of a dimension variable, with or without DIM, changes that variable.
#pragma once
#include <functional>
#include <optional>

#include "core/translation.h"
#include "editor/jig.h"
#include "editor/snap.h"

class OdDbDimension;

// WCS, also the base, from which a typed distance goes toward the cursor; without one it goes from LASTPOINT.
// RTNORM, RTNONE on Enter, RTCAN.
// `touched` gets a perpendicular or tangent snap, which only the next point settles.
HostStatus getDimPoint(const OdGePoint3d* base, const OdString& prompt, OdGePoint3d& point,
                       DeferredSnap* touched = nullptr);
HostStatus getDimAngle(const OdString& prompt, double& angle);  // from the X axis of the UCS

// The options that change the text. RTCAN: given up, the dimension is as it was.
HostStatus getDimText(const OdString& prompt, OdString& text);  // at the command line
HostStatus promptDimText(OdDbDimension& dimension);  // at the command line, the measured value is offered
HostStatus promptDimTextAngle(OdDbDimension& dimension);
HostStatus editDimTextInPlace(OdDbDimension& dimension);
OdString measuredText(const OdDbDimension& dimension);  // as messages tell it

extern const Text invalidPoint;  // "\nInvalid point."
extern const Keywords dimTextOptions;  // Mtext Text Angle

class CKvCommonDimJig final : public KvEdJig {
 public:
  using Follow = std::function<void(const OdGePoint3d&)>;  // fits the dimension to the cursor, WCS
  using SetUp = std::function<void()>;                     // gives it its style again, after a variable has changed
  CKvCommonDimJig(OdDbDimension& dimension, Follow follow, SetUp setUp = {})
      : dimension_(dimension), follow_(std::move(follow)), setUp_(std::move(setUp)) {}

  void setBase(const OdGePoint3d& base) { base_ = base; }  // WCS; ortho and polar tracking count from there

  // Until something is answered that the caller has to see: kNormal with a point, kNull on Enter, kCancel, or the place
  // of another option. Mtext, Text and Angle, the first of them at `textOption` of the list, are dealt with here; 0:
  // the list has none.
  int ask(const OdString& prompt, const OdString& keywords, int textOption = 1);
  const OdGePoint3d& point() const { return point_; }
  bool hasOwnText() const { return hasOwnText_; }  // Mtext or Text was chosen

 private:
  int sampler() override { return base_ ? acquirePoint(point_, *base_) : acquirePoint(point_); }
  bool update() override { return follow_(point_), true; }
  OdDbEntity* entity() const override;

  OdDbDimension& dimension_;
  Follow follow_;
  SetUp setUp_;
  std::optional<OdGePoint3d> base_;
  OdGePoint3d point_;
  bool hasOwnText_ = false;
};
