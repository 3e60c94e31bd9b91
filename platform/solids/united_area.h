// Total area of many regions; overlapping parts count once. Returns nothing if cancelled with Esc.
#pragma once
#include <memory>
#include <optional>
#include <vector>

class OdDbRegion;

std::optional<double> unitedArea(const std::vector<std::unique_ptr<OdDbRegion>>& regions);
// Unites all regions that are coplanar with `another`, and removes the others from the list. Null if cancelled with
// Esc.
std::unique_ptr<OdDbRegion> together(std::vector<OdDbRegion*>& regions, const OdDbRegion& another);
