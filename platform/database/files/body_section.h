// The section AcDb:AcDsPrototype_1b of .dwg files, which holds the modelling data of solids since version 2013, beside
// previews of blocks and others.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

using StoredBodies = std::vector<std::pair<uint64_t, std::string>>;  // by the handle of the solid
// What the replaced file has. `found`: the bodies, which are known even if the section is damaged.
struct BodiesOfFile {
  std::string_view section;
  std::map<uint64_t, std::string_view> found;
};
// What the file has stays, also in place of new data, unless `isGone` is true for the object that it belongs to.
std::string bodySection(const BodiesOfFile& before, const StoredBodies& bodies,
                        const std::function<bool(uint64_t)>& isGone);
