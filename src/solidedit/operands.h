// What the commands that combine and cut solids work on.
#pragma once
#include "database/id.h"
#include "editor/preferred_objects.h"
#include "editor/selection_set.h"
#include "solids/modeller.h"

class BodyEntity;
class OdDbEntity;

struct BodyOperands {
  OdDbObjectIdArray solids, surfaces, regions;  // in the order of selection
  int ignored = 0;                              // other objects
  bool hasMeshes = false;                       // some were selected, whatever became of them
  int count() const { return solids.length() + surfaces.length() + regions.length(); }
  OdDbObjectIdArray all() const;
};

// Clicks take these, not the lines drawn over their edges.
struct PreferredBodies : PreferredObjects {
  PreferredBodies();
};

// Sorts the objects. Users may turn meshes among them into solids, open ones into surfaces; false when they cancel that
// question.
bool sortOperands(const SelectionSet& set, BodyOperands& operands);

// What to do with selected meshes. The note tells more about leaving them out.
enum class MeshAnswer { kCancel, kLeaveOut, kSmooth, kFaceted };
struct MeshQuestion {
  OdString title, text, explanation, leaveOut, note, smooth, faceted;
};
MeshAnswer askAboutMeshes(const MeshQuestion& question);

// What two bodies have in common: a solid, surfaces, or curves where surfaces only cross. eInvalidInput: nobody knows.
OdResult commonOf(const BodyEntity& one, const BodyEntity& other, OdArray<std::unique_ptr<OdDbEntity>>& common);
bool areApart(const BodyEntity& one, const BodyEntity& other);
// The same once the modeller has told what they share.
OdResult takeCommon(const BodyEntity& one, const BodyEntity& other, const BodyShape& shared,
                    OdArray<std::unique_ptr<OdDbEntity>>& common);

// Regions of one plane, two or more each.
OdArray<OdDbObjectIdArray> coplanarGroups(const OdDbObjectIdArray& regions);
