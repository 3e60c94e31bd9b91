// Bodies in files of their own.
#pragma once
#include <memory>
#include <vector>

#include "core/text.h"

class OdDbEntity;

// .sat: solids, regions and loose bodies. Nothing when the file can't be read.
std::vector<std::unique_ptr<OdDbEntity>> readBodyFile(std::wstring_view path);
// Solids, surfaces and regions; others are passed over. False: the file can't be written.
bool writeBodyFile(std::wstring_view path, const std::vector<const OdDbEntity*>& bodies);
// .stl: triangles of solids and smooth meshes, no further from the body than a hundredth of its size.
bool writeTriangleFile(std::wstring_view path, const std::vector<const OdDbEntity*>& bodies);
