// The section AcDb:AcDsPrototype_1b of .dwg files, which holds the modelling data of solids since version 2013.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

using StoredBodies = std::vector<std::pair<uint64_t, std::string>>;  // by the handle of the solid
std::string bodySection(const StoredBodies& bodies);
