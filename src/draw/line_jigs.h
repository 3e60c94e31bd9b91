// The drags of LINE: a segment whose direction or whose length is fixed.
#pragma once
#include "editor/jig.h"
#include "entities/line.h"

// Of free length along a direction.
class KvLineJig final : public KvEdJig {
 public:
  KvLineJig(const OdGePoint3d& base, const OdGeVector3d& direction);  // WCS
  OdGePoint3d endPoint() const { return base_ + direction_ * distance_; }

 private:
  int sampler() override { return acquireDist(distance_, base_); }
  bool update() override { return preview_.setEndPoint(endPoint()) == eOk; }
  OdDbEntity* entity() const override { return &preview_; }

  OdGePoint3d base_;
  OdGeVector3d direction_;
  double distance_ = 0;
  mutable OdDbLine preview_;
};

// Of fixed length around its base point.
class KvLinelengthJig final : public KvEdJig {
 public:
  KvLinelengthJig(const OdGePoint3d& base, double length);  // WCS
  // Angles are turned from this direction, or are those between the segments.
  void setReference(const OdGeVector3d& direction, bool included);
  OdGePoint3d endPoint() const;

 private:
  int sampler() override;
  bool update() override { return preview_.setEndPoint(endPoint()) == eOk; }
  OdDbEntity* entity() const override { return &preview_; }

  OdGePoint3d base_;
  OdGeVector3d direction_;  // where angles start
  double length_, turn_ = 0;
  bool relative_ = false, included_ = false;
  mutable OdDbLine preview_;
};

// Angles as users type them, turned counter-clockwise whatever ANGDIR says.
double counterClockwise(double angle);
