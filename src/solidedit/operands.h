// What the commands that combine and cut solids work on.
#pragma once
#include "database/id.h"
#include "editor/selection_set.h"

struct BodyOperands {
  OdDbObjectIdArray solids, regions;  // in the order of selection
  int ignored = 0;                    // other objects
  bool hasMeshes = false;             // some were selected, whatever became of them
  int count() const { return solids.length() + regions.length(); }
};

// Sorts the objects. Users may turn closed meshes among them into solids; false when they cancel that question.
bool sortOperands(const SelectionSet& set, BodyOperands& operands);

// Regions of one plane, two or more each.
OdArray<OdDbObjectIdArray> coplanarGroups(const OdDbObjectIdArray& regions);
