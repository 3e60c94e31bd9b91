// Curves joined end to end. The parameter is the index of the piece plus the fraction of its own interval.
#pragma once
#include "geometry/curve3d.h"

class OdGeCompositeCurve3d : public OdGeCurve3d {
 public:
  OdGeCompositeCurve3d() = default;
  // Pieces must be bounded.
  explicit OdGeCompositeCurve3d(OdArray<OdGeCurve3dPtr> pieces) : pieces_(std::move(pieces)) {}
  OdGeCompositeCurve3d(const OdGeCompositeCurve3d& other);
  OdGeCompositeCurve3d(OdGeCompositeCurve3d&&) = default;
  OdGeCompositeCurve3d& operator=(const OdGeCompositeCurve3d& other);
  OdGeCompositeCurve3d& operator=(OdGeCompositeCurve3d&&) = default;

  int numPieces() const { return pieces_.length(); }
  const OdGeCurve3d& piece(int i) const { return *pieces_[i]; }
  // The piece at a parameter, and the parameter on that piece. The upper end of the range belongs to the last piece.
  const OdGeCurve3d* globalToLocalParam(double t, double& local, int& index) const;
  double localToGlobalParam(int index, double local) const;

  OdGeType type() const override { return OdGeType::compositeCurve; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGeCompositeCurve3d>(*this); }
  OdGeInterval getInterval() const override { return {0, double(pieces_.size())}; }
  OdGePoint3d evaluate(double t, int order, OdGeVector3d* derivs) const override;
  double paramOf(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const override;
  double closestParamTo(const OdGePoint3d& p) const override;
  using OdGeCurve3d::length;
  double length(double t1, double t2, const OdGeTol& tol = OdGeContext::gTol) const override;
  double paramAtLength(double t, double distance, const OdGeTol& tol = OdGeContext::gTol) const override;
  OdGeCompositeCurve3d& reverseParam() override;
  OdGeCurve3dPtr transformed(const OdGeMatrix3d& m) const override;
  OdGeCurve3dPtr trimmed(double t1, double t2) const override;
  OdGeExtents3d extents() const override;
  void addSpanningPoints(OdGePoint3dArray& points) const override;
  using OdGeCurve3d::getSamplePoints;
  void getSamplePoints(double lo, double hi, double eps, OdGePoint3dArray& points,
                       OdGeDoubleArray* params = nullptr) const override;
  // Each closed loop or open chain of the result is a composite curve.
  bool getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                        OdGeOffsetCorner corner = OdGeOffsetCorner::extend,
                        const OdGeTol& tol = OdGeContext::gTol) const override;

 protected:
  OdArray<OdGeCurve3dPtr> pieces_;
};
