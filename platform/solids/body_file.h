// Bodies in files of their own.
#pragma once
#include <memory>
#include <vector>

#include "core/text.h"

class OdDbEntity;

// .sat: solids, regions and loose bodies, and how many millimetres a unit has there. Many programs write 1 whatever
// theirs is. Nothing when the file can't be read.
std::vector<std::unique_ptr<OdDbEntity>> readBodyFile(std::wstring_view path, double& unit);
struct BodyFaults {
  int missing = 0;  // their shape is unknown or doesn't fit into such a file
  int inexact = 0;  // they are written, but what the file holds differs from their shape
  int rounded = 0;  // likewise, since they lie too far away for the numbers there
};
// False: the file can't be written. Where all bodies are missing, nothing is.
using WriteBodies = bool(std::wstring_view path, const std::vector<const OdDbEntity*>& bodies, BodyFaults& faults);
WriteBodies writeBodyFile;
// .stl: triangles of solids and smooth meshes, no further from the body than a hundredth of its size.
WriteBodies writeTriangleFile;
