// What many regions cover together, where they overlap but once: found in one go.
#pragma once
#include <memory>
#include <vector>

class OdDbRegion;

double unitedArea(const std::vector<std::unique_ptr<OdDbRegion>>& regions);
// As one region, made of those in the plane of another one: these are empty afterwards, and counted.
std::unique_ptr<OdDbRegion> takeTogether(const std::vector<OdDbRegion*>& regions, const OdDbRegion& another,
                                         int& taken);
