#pragma once
#include "core/color.h"
#include "core/text.h"
#include "database/id.h"

// How FLATSHOT works in a drawing. They are kept in it where they aren't as usual.
struct FlatShotSettings {
  enum Destination { kNewBlock = 0, kReplaceBlock, kFile };

  FlatShotSettings();  // those of the current drawing
  void save() const;

  Destination destination = kNewBlock;
  OdDbObjectId block;  // to be replaced
  OdString file;
  struct Look {
    OdCmColor color;
    OdDbObjectId linetype;
  };
  Look visible, hidden;
  bool showsHidden = true, showsSmoothEdges = false;
};
