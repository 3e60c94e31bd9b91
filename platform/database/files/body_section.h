// The section AcDb:AcDsPrototype_1b of .dwg files, which holds the modelling data of solids since version 2013, beside
// previews of blocks and others.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

using StoredBodies = std::vector<std::pair<uint64_t, std::string>>;  // by the handle of the solid
// `before`: the section of the file that is replaced. What it has stays, also in place of new data, unless `isGone` is
// true for the object that it belongs to.
std::string bodySection(std::string_view before, const StoredBodies& bodies,
                        const std::function<bool(uint64_t)>& isGone);
