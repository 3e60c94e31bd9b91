// A parameter range of a curve, possibly unbounded.
#pragma once
#include <limits>

// Holds the lower and upper limit of a curve parameter, with infinity standing for a missing
// limit, and answers range questions about it.
class OdGeInterval {
 public:
  // A single argument is the tolerance, not a bound.
  explicit OdGeInterval(double tol = 1e-12) : tol_(tol) {}  // unbounded
  OdGeInterval(double lower, double upper, double tol = 1e-12) : lower_(lower), upper_(upper), tol_(tol) {}

  double lowerBound() const { return lower_; }
  double upperBound() const { return upper_; }
  bool isBoundedBelow() const { return lower_ > -kInfinite; }
  bool isBoundedAbove() const { return upper_ < kInfinite; }
  bool isBounded() const { return isBoundedBelow() && isBoundedAbove(); }
  double length() const { return isBounded() ? upper_ - lower_ : -1; }  // negative when unbounded
  // The tolerance widens this test at both ends, while clamp() uses the exact bounds.
  bool contains(double t) const { return t >= lower_ - tol_ && t <= upper_ + tol_; }
  double clamp(double t) const { return t < lower_ ? lower_ : t > upper_ ? upper_ : t; }

 private:
  static constexpr double kInfinite = std::numeric_limits<double>::infinity();
  double lower_ = -kInfinite, upper_ = kInfinite, tol_;
};
