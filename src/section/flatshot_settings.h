#pragma once
#include "core/color.h"
#include "section/block_destination.h"

// Settings of FLATSHOT, stored in the drawing unless they are the defaults. The block to replace isn't restored: the
// user has to pick it each time, because it may have been changed since.
struct FlatShotSettings {
  FlatShotSettings();  // loads the settings of the current drawing
  void save() const;

  BlockDestination destination;
  struct Look {
    OdCmColor color;
    OdDbObjectId linetype;
  };
  Look visible, hidden;
  bool showsHidden = true, showsSmoothEdges = false;
};
