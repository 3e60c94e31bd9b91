// Reads and writes files that contain only bodies.
#pragma once
#include <memory>
#include <vector>

#include "core/text.h"

class OdDbEntity;

// Reads solids, regions and other bodies from a .sat file; empty if it can't be read. `unit` is the file's unit in
// millimetres. Many programs always write 1, whatever their unit.
std::vector<std::unique_ptr<OdDbEntity>> readBodyFile(std::wstring_view path, double& unit);
struct BodyFaults {
  int missing = 0;  // the shape can't be read, or the format can't store it
  int inexact = 0;  // written, but the stored shape differs
  int rounded = 0;  // the same, because the body is too far from the origin for the file's precision
};
// False if the file can't be written. It isn't created if all bodies are missing.
using WriteBodies = bool(std::wstring_view path, const std::vector<const OdDbEntity*>& bodies, BodyFaults& faults);
WriteBodies writeBodyFile;
// Writes the triangles of solids and smooth meshes to an .stl file. They deviate by at most a hundredth of the body's
// size.
WriteBodies writeTriangleFile;
