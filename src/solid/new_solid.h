// The basic bodies: solids, or meshes while MESH asks for them.
#pragma once
#include "app/remembered.h"
#include "entities/entity.h"

// Around the origin, the axis along Z. Null for sizes that give no body.
class BodyMaker {
 public:
  virtual ~BodyMaker() = default;
  virtual std::unique_ptr<OdDbEntity> box(double x, double y, double z) const;
  virtual std::unique_ptr<OdDbEntity> wedge(double x, double y, double z) const;  // full height at -X
  virtual std::unique_ptr<OdDbEntity> frustum(double height, double xRadius, double yRadius, double top) const;
  virtual std::unique_ptr<OdDbEntity> sphere(double radius) const;
  virtual std::unique_ptr<OdDbEntity> torus(double major, double minor) const;
  // The middle of a side on +X; the radii are those of the corners.
  virtual std::unique_ptr<OdDbEntity> pyramid(double height, int sides, double radius, double top) const;
  virtual void made() const {}  // one was added to the drawing
  virtual bool makesMeshes() const { return false; }
};
const BodyMaker& bodies();  // what the running command makes them with
class MakeBodiesWith {      // another way, as long as this lives
 public:
  explicit MakeBodiesWith(const BodyMaker& maker);
  ~MakeBodiesWith();
  MakeBodiesWith(const MakeBodiesWith&) = delete;

 private:
  const BodyMaker* const before_;
};

// The body set at its place with these X and Z axes.
std::unique_ptr<OdDbEntity> placed(std::unique_ptr<OdDbEntity> body, const OdGePoint3d& center, const OdGeVector3d& x,
                                   const OdGeVector3d& z);
double distanceFromAxis(const OdGePoint3d& point, const OdGePoint3d& onAxis,
                        const OdGeVector3d& axis);  // a unit vector
// Where a direction across one axis comes to lie when that axis tilts into another; both are unit vectors.
OdGeVector3d tilted(const OdGeVector3d& across, const OdGeVector3d& from, const OdGeVector3d& to);
// Into the current space. RTERROR for null.
HostStatus addBody(std::unique_ptr<OdDbEntity> body, bool recordsHistory = true);

// The sizes that the commands offer again, in all drawings. 0: none yet. Heights have a sign.
constexpr Remembered<double> lastHeight(L"g_KeyDefaultObjectHeightApp", 0, RememberedFor::kProgram),
    lastWidth(L"g_KeyDefaultObjectWidthApp", 0, RememberedFor::kProgram),
    lastLength(L"g_KeyDefaultObjectLengthApp", 0, RememberedFor::kProgram),
    lastBaseRadius(L"keyDefaultObjectRad", 0, RememberedFor::kProgram),
    lastTopRadius(L"keyDefaultObjectTopRad", 0, RememberedFor::kProgram);
inline void rememberSize(const Remembered<double>& size, double value) {
  if (std::abs(value) > 1e-11) size.set(value);
}
