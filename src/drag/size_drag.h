// Prompts for the points and dimensions of a solid, with a preview.
//
//   SizeDrag drag([&](const SizeDrag& at) { return cylinder(center, at.size()); });
//   if (drag.askDistance(askRadius, center, lastRadius.get()) == KvEdJig::kNormal) radius = drag.size();
#pragma once
#include <functional>
#include <memory>

#include "editor/coordinates.h"
#include "editor/jig.h"
#include "entities/entity.h"

// Height of a picked point above the base along `up`; if the view direction is parallel to `up`, the distance. WCS.
double heightFromPick(const OdGePoint3d& base, const OdGePoint3d& pick, const OdGeVector3d& up = ucsNormalVector());

class SizeDrag final : public KvEdJig {
 public:
  // Returning null keeps the previous preview.
  using Show = std::function<std::unique_ptr<OdDbEntity>(const SizeDrag&)>;
  explicit SizeDrag(Show show) : show_(std::move(show)) {}

  bool followsOrtho = false;  // picked points are restricted to the axes from the base

  // Each prompt shows a rubber band from the base (WCS) and returns a DragStatus. Enter accepts the default size
  // `offered` and also returns kNormal. 0 means no default, unless mayBeZero is set.
  int askPoint(const OdString& prompt, const OdGePoint3d& base);
  int askDistance(const OdString& prompt, const OdGePoint3d& base, double offered = 0, bool mayBeZero = false);
  int askHeight(const OdString& prompt, const OdGePoint3d& base, double offered,
                const OdGeVector3d& up = ucsNormalVector());

  const OdGePoint3d& point() const { return point_; }  // WCS; last cursor position
  double size() const { return size_; }                // negative if below the base
  double lastShown() const { return shownSize_; }      // size indicated with the mouse before one was typed, or 0
  bool isPicked() const { return how_ == kPicked; }
  bool isTyped() const { return how_ == kTyped; }
  bool isOffered() const { return how_ == kOffered; }

 private:
  enum Asked { kPoint, kDistance, kHeight };
  enum How { kPicked, kTyped, kOffered };
  int ask(Asked asked, const OdString& prompt, const OdGePoint3d& base, double offered, bool mayBeZero = false);
  int sampler() override;
  double pickedDistance(const OdGePoint3d& base, const OdGePoint3d& pick) const override;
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

// Appends the default value to a prompt: "\nSpecify height <2.5>: ", or <2.5000> with trailing zeros.
OdString withOffer(const OdString& prompt, double offered, bool hasZeros = false);
