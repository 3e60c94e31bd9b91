// Shared by the commands that create primitives: solids, or meshes while MESH is running.
#pragma once
#include "app/remembered.h"
#include "entities/entity.h"

// Creates primitives at the origin, with the axis along Z. Null if the sizes are invalid.
class PrimitiveFactory {
 public:
  virtual ~PrimitiveFactory() = default;
  virtual std::unique_ptr<OdDbEntity> box(double x, double y, double z) const;
  virtual std::unique_ptr<OdDbEntity> wedge(double x, double y, double z) const;  // has its full height at -X
  virtual std::unique_ptr<OdDbEntity> frustum(double height, double xRadius, double yRadius, double top) const;
  virtual std::unique_ptr<OdDbEntity> sphere(double radius) const;
  virtual std::unique_ptr<OdDbEntity> torus(double major, double minor) const;
  // +X points to the middle of a side; the radii are those of the corners.
  virtual std::unique_ptr<OdDbEntity> pyramid(double height, int sides, double radius, double top) const;
  virtual void made() const {}  // called after a body was added to the drawing
  virtual bool makesMeshes() const { return false; }
};
const PrimitiveFactory& primitives();  // the maker for the current command
class ScopedPrimitiveFactory {         // RAII guard that replaces the maker
 public:
  explicit ScopedPrimitiveFactory(const PrimitiveFactory& maker);
  ~ScopedPrimitiveFactory();
  ScopedPrimitiveFactory(const ScopedPrimitiveFactory&) = delete;

 private:
  const PrimitiveFactory* const before_;
};

// Moves the body to its place, with these X and Z axes.
std::unique_ptr<OdDbEntity> placed(std::unique_ptr<OdDbEntity> body, const OdGePoint3d& center, const OdGeVector3d& x,
                                   const OdGeVector3d& z);
double distanceFromAxis(const OdGePoint3d& point, const OdGePoint3d& onAxis,
                        const OdGeVector3d& axis);  // `axis` must be a unit vector
// Rotates a vector perpendicular to an axis along when that axis tilts. Both axes are unit vectors.
OdGeVector3d tilted(const OdGeVector3d& across, const OdGeVector3d& from, const OdGeVector3d& to);
// Adds the body to the current space. RTERROR if it is null.
HostStatus addBody(std::unique_ptr<OdDbEntity> body, bool recordsHistory = true);

// Sizes that the commands offer as defaults, in all drawings. 0 if there is none yet. Heights may be negative.
constexpr Remembered<double> lastHeight(L"g_KeyDefaultObjectHeightApp", 0, RememberedFor::kProgram),
    lastWidth(L"g_KeyDefaultObjectWidthApp", 0, RememberedFor::kProgram),
    lastLength(L"g_KeyDefaultObjectLengthApp", 0, RememberedFor::kProgram),
    lastBaseRadius(L"keyDefaultObjectRad", 0, RememberedFor::kProgram),
    lastTopRadius(L"keyDefaultObjectTopRad", 0, RememberedFor::kProgram);
inline void rememberSize(const Remembered<double>& size, double value) {
  if (std::abs(value) > 1e-11) size.set(value);
}
