// Bodies in files of their own.
#pragma once
#include <memory>
#include <vector>

#include "core/text.h"

class OdDbEntity;

// .sat: solids, regions and loose bodies. Nothing when the file can't be read.
std::vector<std::unique_ptr<OdDbEntity>> readBodyFile(std::wstring_view path);
// False: the file can't be written. `missing` counts those whose shape is unknown or doesn't fit into such a file;
// where none is left, nothing is written.
using WriteBodies = bool(std::wstring_view path, const std::vector<const OdDbEntity*>& bodies, int& missing);
WriteBodies writeBodyFile;
// .stl: triangles of solids and smooth meshes, no further from the body than a hundredth of its size.
WriteBodies writeTriangleFile;
