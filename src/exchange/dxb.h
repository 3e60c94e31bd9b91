// Reads DXB files, a compact binary format for lines, arcs and polylines.
#pragma once
#include <string>

#include "database/id.h"

struct DxbContent {
  OdDbObjectIdArray objects;
  int leftOut = 0;        // number of unsupported 3D line extensions
  bool isCutOff = false;  // the file is truncated, or contains a record of unknown type and length
};
// Adds the objects of a DXB file to the current space. Returns false if it isn't such a file.
bool readDxb(std::string bytes, DxbContent& content);
