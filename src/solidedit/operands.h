// Selected objects of the commands that combine and cut bodies.
#pragma once
#include "database/id.h"
#include "editor/picking.h"
#include "editor/selection_set.h"
#include "solids/modeller.h"

class BodyEntity;
class OdDbEntity;

struct BodyOperands {
  OdDbObjectIdArray solids, surfaces, regions;  // in the order of selection
  int ignored = 0;                              // number of other objects
  bool hasMeshes = false;                       // whether meshes were selected, even if they were converted or left out
  int count() const { return solids.length() + surfaces.length() + regions.length(); }
  OdDbObjectIdArray all() const;
};

// While this exists, clicks select bodies rather than lines along their edges.
struct PreferredBodies : PreferredObjects {
  PreferredBodies();
};

// Sorts the objects by type. The user may convert meshes to solids, or to surfaces if they are open; false if they
// cancel that question.
bool sortOperands(const SelectionSet& set, BodyOperands& operands);

// Asks what to do with selected meshes. `note` explains the option to leave them out.
enum class MeshAnswer { kCancel, kLeaveOut, kSmooth, kFaceted };
struct MeshQuestion {
  OdString title, text, explanation, leaveOut, note, smooth, faceted;
};
MeshAnswer askAboutMeshes(const MeshQuestion& question);

// Intersection of two bodies: a solid, surfaces or, where surfaces cross, curves. eInvalidInput if it can't be
// determined.
OdResult commonOf(const BodyEntity& one, const BodyEntity& other, OdArray<std::unique_ptr<OdDbEntity>>& common);
bool areApart(const BodyEntity& one, const BodyEntity& other);
// Like commonOf(), if the modeller has already computed the intersection.
OdResult takeCommon(const BodyEntity& one, const BodyEntity& other, const BodyShape& shared,
                    OdArray<std::unique_ptr<OdDbEntity>>& common);

// Groups of at least two coplanar regions.
OdArray<OdDbObjectIdArray> coplanarGroups(const OdDbObjectIdArray& regions);
