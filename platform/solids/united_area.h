// What many regions cover together, where they overlap but once: found in one go.
#pragma once
#include <memory>
#include <vector>

class OdDbRegion;

double unitedArea(const std::vector<std::unique_ptr<OdDbRegion>>& regions);
// As one region, made of those in the plane of another one: the others are taken off the list. Null when Esc has ended
// it.
std::unique_ptr<OdDbRegion> together(std::vector<OdDbRegion*>& regions, const OdDbRegion& another);
