// EDGESURF: creates a mesh between four lines that form a closed outline.
#include "app/command.h"
#include "core/translation.h"
#include "core/variables.h"
#include "editor/pick_object.h"
#include "editor/picking.h"
#include "editor/refusal.h"
#include "entities/line.h"
#include "geometry/measure.h"
#include "geometry/tolerances.h"
#include "mesh/surface_mesh.h"

namespace {

constexpr Text askEdge{26763, L"\nSelect object %d to use as surface edge: "}, closedLoop{26762, L"\nClosed loop\n"};
constexpr Text notLine{0, L"\nOnly lines can be edges of the surface."};
constexpr Text pickedAlready{20810, L"\nYou have already picked that object."};
constexpr Text notClosed{0, L"\nThe four lines don't form a closed outline."};

class EdgesurfCmd final : public RxCommand {
  int execute() override;
};

using Edge = std::pair<OdGePoint3d, OdGePoint3d>;

// The corners of the outline, along the first edge and then around. Empty if the edges don't form a closed outline.
OdGePoint3dArray cornersOf(std::vector<Edge> edges) {
  OdGePoint3dArray corners;
  OdGePoint3d at = edges[0].first;
  while (!edges.empty()) {
    const auto next = std::ranges::find_if(
        edges, [&](const Edge& edge) { return isSamePlace(edge.first, at) || isSamePlace(edge.second, at); });
    if (next == edges.end()) return {};
    corners.append(at);
    at = isSamePlace(next->first, at) ? next->second : next->first;
    edges.erase(next);
  }
  return isSamePlace(at, corners[0]) ? corners : OdGePoint3dArray();
}

int EdgesurfCmd::execute() {
  SelectionSet picked;
  std::vector<Edge> edges;
  // Prefers lines, since an adjacent mesh covers the edge that it was made from.
  const PreferredObjects lines(
      [&](OdDbObjectId id) { return id.objectClass() == OdDbLine::desc() && !picked.contains(id); });
  while (edges.size() < 4) {
    const Highlighted shown(picked);
    const auto isEdge = [&](OdDbObjectId id) -> bool {
      if (picked.contains(id)) return refuse(pickedAlready);
      const auto line = open<OdDbLine>(id);
      if (!line) return refuse(notLine);
      edges.emplace_back(line->startPoint(), line->endPoint());
      return true;
    };
    OdDbObjectId id;
    const Picked answer = pickObject({formatText(askEdge, int(edges.size()) + 1)}, isEdge, id);
    if (answer != Picked::kObject) return statusOf(answer);
    picked.add(id);
  }
  const OdGePoint3dArray corners = cornersOf(edges);
  if (corners.isEmpty()) return refuse(notClosed);
  kvutPrintf(closedLoop);
  // The first edge and the one opposite to it are divided into SURFTAB2 parts.
  const int along = std::max(shortVariable(L"SURFTAB2"), 2), across = std::max(shortVariable(L"SURFTAB1"), 2);
  if (refuseHugeMesh(double(along + 1) * (across + 1))) return RTERROR;
  std::vector<OdGePoint3dArray> rows(size_t(along) + 1);
  for (int i = 0; i <= along; ++i) {
    const double part = double(i) / along;
    const OdGePoint3d start = lerp(corners[0], corners[1], part), end = lerp(corners[3], corners[2], part);
    for (int k = 0; k <= across; ++k) rows[size_t(i)].append(lerp(start, end, double(k) / across));
  }
  return addSurfaceMesh(rows, false);
}

REGISTER_COMMAND(EdgesurfCmd);

}  // namespace
