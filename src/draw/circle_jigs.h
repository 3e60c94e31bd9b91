// Previews and prompts of the CIRCLE command. Each one contains the circle shown last; WCS.
#pragma once
#include "editor/jig.h"
#include "entities/circle.h"

class CKvCircleCmdJig : public KvEdJig {
 public:
  const OdGePoint3d& center() const { return preview_.center(); }
  double radius() const { return radius_; }

 protected:
  CKvCircleCmdJig(const OdGePoint3d& center, double radius);
  void show(const OdGePoint3d& center, double radius);
  OdDbEntity* entity() const override { return &preview_; }

  double radius_;

 private:
  mutable OdDbCircle preview_;
};

// Asks for a point on the circle or a radius. Enter takes the default; without a default it is an error.
class CKvRadiusCircleCmdJig final : public CKvCircleCmdJig {
 public:
  CKvRadiusCircleCmdJig(const OdGePoint3d& center, double defaultRadius);

 private:
  int sampler() override;
};

class CKvDiameterCircleCmdJig final : public CKvCircleCmdJig {
 public:
  CKvDiameterCircleCmdJig(const OdGePoint3d& center, double defaultRadius);

 private:
  int sampler() override;
  double default_;
};

// Asks for the second end of a diameter.
class CKvCircle2PCmdJig final : public CKvCircleCmdJig {
 public:
  explicit CKvCircle2PCmdJig(const OdGePoint3d& first);

 private:
  int sampler() override;
  OdGePoint3d first_;
};

// Asks for the third point, in the plane through the second point parallel to the UCS.
class CKvCircle3PCmdJig final : public CKvCircleCmdJig {
 public:
  CKvCircle3PCmdJig(const OdGePoint3d& first, const OdGePoint3d& second);
  const OdGePoint3d& thirdPoint() const { return third_; }

 private:
  int sampler() override;
  OdGePoint3d first_, second_, third_;
};

// Copies a circle to another centre.
class CKvMultipleCircleJig final : public CKvCircleCmdJig {
 public:
  explicit CKvMultipleCircleJig(const OdDbCircle& pattern);

 private:
  int sampler() override;
  OdGePoint3d start_;
};
