// The bodies that MESH makes, and into how many faces each is divided.
#pragma once
#include "core/translation.h"
#include "solid/new_solid.h"

class OdDbSubDMesh;

struct MeshDivision {
  Text name, explanation;
  const wchar_t* variable;
};
struct MeshPrimitive {
  Text name;
  const wchar_t* keyword;
  const char* command;  // the class that asks for its sizes
  std::vector<MeshDivision> divisions;
};
const std::vector<MeshPrimitive>& meshPrimitives();

constexpr Remembered<double> meshSmoothness(L"g_KeyMeshSmoothApp", 0, RememberedFor::kProgram);

// Sizes as for solids. The level is the smoothness.
class MeshMaker final : public BodyMaker {
 public:
  explicit MeshMaker(int level) : level_(level) {}
  std::unique_ptr<OdDbEntity> box(double x, double y, double z) const override;
  std::unique_ptr<OdDbEntity> wedge(double x, double y, double z) const override;
  std::unique_ptr<OdDbEntity> frustum(double height, double xRadius, double yRadius, double top) const override;
  std::unique_ptr<OdDbEntity> sphere(double radius) const override;
  std::unique_ptr<OdDbEntity> torus(double major, double minor) const override;
  std::unique_ptr<OdDbEntity> pyramid(double height, int sides, double radius, double top) const override;
  void made() const override { madeOne = true; }
  bool makesMeshes() const override { return true; }

  bool isCylinder = false;  // what a frustum is divided as
  mutable bool madeOne = false;

 private:
  const int level_;
};

// RTNORM: the default was chosen; RTNONE: it stays; RTCAN.
HostStatus askMeshSmoothness();
bool showMeshDivisions();  // the dialog; false after Cancel
