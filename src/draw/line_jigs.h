// Previews of the LINE command for segments with a fixed direction or length.
#pragma once
#include "editor/jig.h"
#include "entities/line.h"

// Fixed direction, variable length.
class KvLineJig final : public KvEdJig {
 public:
  KvLineJig(const OdGePoint3d& base, const OdGeVector3d& direction);  // in WCS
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

// Fixed length, variable direction.
class KvLinelengthJig final : public KvEdJig {
 public:
  KvLinelengthJig(const OdGePoint3d& base, double length);  // in WCS
  // Angles are relative to this direction; with `included` they are the angle between the segments.
  void setReference(const OdGeVector3d& direction, bool included);
  OdGePoint3d endPoint() const;

 private:
  int sampler() override;
  bool update() override { return preview_.setEndPoint(endPoint()) == eOk; }
  OdDbEntity* entity() const override { return &preview_; }

  OdGePoint3d base_;
  OdGeVector3d direction_;  // direction of angle 0
  double length_, turn_ = 0;
  bool relative_ = false, included_ = false;
  mutable OdDbLine preview_;
};

// Converts an angle entered by the user to counter-clockwise, regardless of ANGDIR.
double counterClockwise(double angle);
