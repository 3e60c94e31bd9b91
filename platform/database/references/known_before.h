#pragma once
#include <unordered_map>
#include <vector>

#include "core/text.h"
#include "database/id_set.h"

class OdDbDatabase;

namespace references {
// What a drawing held before references are loaded. Layers that show for the first time afterwards are noted with the
// reference around them that it knew.
class KnownBefore {
 public:
  explicit KnownBefore(OdDbDatabase& drawing);
  ~KnownBefore();
  KnownBefore(const KnownBefore&) = delete;
  void noteNewlyShown(
      const std::vector<OdDbObjectId>& came = {});  // of all that came while there is one, the outermost

 private:
  OdDbDatabase& drawing_;
  KnownBefore* const before_;
  std::vector<OdDbObjectId> came_;
  std::unordered_map<OdDbObjectId, OdString> references_;  // and what their files drew
  IdSet all_;
};
}  // namespace references
