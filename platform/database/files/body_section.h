// The section AcDb:AcDsPrototype_1b of .dwg files. Since version 2013 it contains the modelling data of solids, and
// also previews of blocks and other data.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

using StoredBodies = std::vector<std::pair<uint64_t, std::string>>;  // by the handle of the solid
// The section in the original file. `found`: its bodies, which may be known even if the section is damaged.
struct BodiesOfFile {
  std::string_view section;
  std::map<uint64_t, std::string_view> found;
};
// Writes the section. Data of the original file take precedence over `bodies`, and are kept unless `isGone` returns
// true for the object that they belong to.
std::string bodySection(const BodiesOfFile& before, const StoredBodies& bodies,
                        const std::function<bool(uint64_t)>& isGone);
