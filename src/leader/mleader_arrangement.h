// Arranges several coplanar multileaders: a temporary entity that displays the preview until the changes are written
// back.
#pragma once
#include <optional>

#include "annotation/multileader.h"
#include "app/command.h"
#include "core/translation.h"
#include "editor/current_ucs.h"
#include "editor/selection.h"

class MLeaderArrangementPreview final : public OdDbEntity {
 public:
  struct Member {
    OdDbObjectId id;
    OdDbMLeader original, shown;
  };
  std::vector<std::unique_ptr<Member>> members;

  void add(OdDbObjectId id);
  void restart();  // restores the original positions in the preview
  void writeBack() const;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
};

// Asks for multileaders, filtered by the command's rejectSelectedObject(), and keeps only the largest coplanar group.
HostStatus selectMLeaders(RxCommand& command, const Text& prompt, const Text& notCoplanar, OdDbObjectIdArray& ids);

// While it exists, highlights the multileaders and sets the UCS to their plane.
class ScopedMLeaderUcs {
 public:
  // The UCS origin is that of the WCS projected onto the plane, or the first content point.
  explicit ScopedMLeaderUcs(const OdDbObjectIdArray& ids, bool countsFromContent = false);
  ScopedMLeaderUcs(const ScopedMLeaderUcs&) = delete;

 private:
  const Highlighted highlighted_;
  std::optional<TemporaryUcs> ucs_;
};
