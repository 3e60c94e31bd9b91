#pragma once
#include "core/color.h"
#include "section/block_destination.h"

// How FLATSHOT works in a drawing. They are kept in it where they aren't as usual. The block to
// replace is picked each time: what a file names may hold what the user has drawn since.
struct FlatShotSettings {
  FlatShotSettings();  // those of the current drawing
  void save() const;

  BlockDestination destination;
  struct Look {
    OdCmColor color;
    OdDbObjectId linetype;
  };
  Look visible, hidden;
  bool showsHidden = true, showsSmoothEdges = false;
};
