// What many regions cover together, where they overlap but once: found in one go. Nothing when Esc has ended it.
#pragma once
#include <memory>
#include <optional>
#include <vector>

class OdDbRegion;

std::optional<double> unitedArea(const std::vector<std::unique_ptr<OdDbRegion>>& regions);
// As one region, made of those in the plane of another one: the others are taken off the list. Null in that case.
std::unique_ptr<OdDbRegion> together(std::vector<OdDbRegion*>& regions, const OdDbRegion& another);
