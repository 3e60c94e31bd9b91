// The drags of CIRCLE. Each leaves the circle that was shown last; WCS.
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

// A point on the circle or a number. Enter takes the default; without one it is refused like any wrong answer.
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

// The second end of a diameter.
class CKvCircle2PCmdJig final : public CKvCircleCmdJig {
 public:
  explicit CKvCircle2PCmdJig(const OdGePoint3d& first);

 private:
  int sampler() override;
  OdGePoint3d first_;
};

// The third point, in the UCS plane through the second.
class CKvCircle3PCmdJig final : public CKvCircleCmdJig {
 public:
  CKvCircle3PCmdJig(const OdGePoint3d& first, const OdGePoint3d& second);
  const OdGePoint3d& thirdPoint() const { return third_; }

 private:
  int sampler() override;
  OdGePoint3d first_, second_, third_;
};

// The same circle at another centre.
class CKvMultipleCircleJig final : public CKvCircleCmdJig {
 public:
  explicit CKvMultipleCircleJig(const OdDbCircle& pattern);

 private:
  int sampler() override;
  OdGePoint3d start_;
};
