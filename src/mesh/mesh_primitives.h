// The primitives of MESH and their numbers of divisions.
#pragma once
#include "core/translation.h"
#include "solid/new_solid.h"

class OdDbSubDMesh;

struct MeshDivision {
  Text name, explanation;
  VariableName variable;
};
struct MeshPrimitive {
  Text name;
  const wchar_t* keyword;
  const char* command;  // the command class that asks for its sizes
  std::vector<MeshDivision> divisions;
};
const std::vector<MeshPrimitive>& meshPrimitives();

constexpr Remembered<double> meshSmoothness(L"g_KeyMeshSmoothApp", 0, RememberedFor::kProgram);

// Creates meshes with the sizes of the corresponding solids. `level` is the smoothness.
class MeshPrimitiveFactory final : public PrimitiveFactory {
 public:
  explicit MeshPrimitiveFactory(int level) : level_(level) {}
  std::unique_ptr<OdDbEntity> box(double x, double y, double z) const override;
  std::unique_ptr<OdDbEntity> wedge(double x, double y, double z) const override;
  std::unique_ptr<OdDbEntity> frustum(double height, double xRadius, double yRadius, double top) const override;
  std::unique_ptr<OdDbEntity> sphere(double radius) const override;
  std::unique_ptr<OdDbEntity> torus(double major, double minor) const override;
  std::unique_ptr<OdDbEntity> pyramid(double height, int sides, double radius, double top) const override;
  void made() const override { madeOne = true; }
  bool makesMeshes() const override { return true; }

  bool isCylinder = false;  // use the divisions of a cylinder for frustums
  mutable bool madeOne = false;

 private:
  const int level_;
};

// RTNORM if the user chose a new default, RTNONE if it stays, RTCAN if cancelled.
HostStatus askMeshSmoothness();
bool showMeshDivisions();  // shows the dialog; false if cancelled
