// Asks for the points and sizes of a body while the cursor shows what would come of them.
//
//   SizeDrag drag([&](const SizeDrag& at) { return cylinder(center, at.size()); });
//   if (drag.askDistance(askRadius, center, lastRadius.get()) == KvEdJig::kNormal) radius = drag.size();
#pragma once
#include <functional>
#include <memory>

#include "editor/coordinates.h"
#include "editor/jig.h"
#include "entities/entity.h"

// The height of a picked point over the base, along `up`; in a view along it the distance. WCS.
double heightFromPick(const OdGePoint3d& base, const OdGePoint3d& pick, const OdGeVector3d& up = ucsNormalVector());

class SizeDrag final : public KvEdJig {
 public:
  using Show = std::function<std::unique_ptr<OdDbEntity>(const SizeDrag&)>;  // null: what was shown stays
  explicit SizeDrag(Show show) : show_(std::move(show)) {}

  bool followsOrtho = false;  // what is picked then lies along an axis from the base

  // Each is asked from a base, WCS, with a rubber band, and answers with a drag status. Where a size is offered, Enter
  // takes it: kNormal too. 0 offers nothing, unless it may be 0.
  int askPoint(const OdString& prompt, const OdGePoint3d& base);
  int askDistance(const OdString& prompt, const OdGePoint3d& base, double offered = 0, bool mayBeZero = false);
  int askHeight(const OdString& prompt, const OdGePoint3d& base, double offered,
                const OdGeVector3d& up = ucsNormalVector());

  const OdGePoint3d& point() const { return point_; }  // WCS; where the cursor was last
  double size() const { return size_; }                // negative for what lies below the base
  double lastShown() const { return shownSize_; }      // what the cursor showed before a size was typed
  bool isPicked() const { return how_ == kPicked; }
  bool isTyped() const { return how_ == kTyped; }
  bool isOffered() const { return how_ == kOffered; }

 private:
  enum Asked { kPoint, kDistance, kHeight };
  enum How { kPicked, kTyped, kOffered };
  int ask(Asked asked, const OdString& prompt, const OdGePoint3d& base, double offered, bool mayBeZero = false);
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override { return shown_.get(); }

  Show show_;
  std::unique_ptr<OdDbEntity> shown_;
  Asked asked_ = kPoint;
  How how_ = kPicked;
  OdGePoint3d base_, point_;
  OdGeVector3d up_;
  double size_ = 0, shownSize_ = 0;
};

// "\nSpecify height" with the size that Enter takes: "\nSpecify height <2.5>: ", or <2.5000> with all its zeros.
OdString withOffer(const OdString& prompt, double offered, bool hasZeros = false);
