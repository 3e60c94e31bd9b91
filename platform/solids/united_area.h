// How much several regions cover together: where they overlap counts once.
#pragma once
#include <memory>
#include <vector>

class OdDbRegion;

double unitedArea(const std::vector<std::unique_ptr<OdDbRegion>>& regions);
