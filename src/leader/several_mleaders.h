// Multileaders of one plane that are laid out together: shown as they would lie, and changed when the user agrees.
#pragma once
#include <optional>

#include "annotation/multileader.h"
#include "app/command.h"
#include "core/translation.h"
#include "editor/current_ucs.h"
#include "editor/selection.h"

class SeveralMLeaders final : public OdDbEntity {
 public:
  struct Member {
    OdDbObjectId id;
    OdDbMLeader original, shown;
  };
  std::vector<std::unique_ptr<Member>> members;

  void add(OdDbObjectId id);
  void restart();  // all lie as they do in the drawing
  void writeBack() const;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
};

// The command asks for them; it is told which of the selected objects count by its rejectSelectedObject.
HostStatus selectMLeaders(RxCommand& command, const Text& prompt, const Text& notCoplanar, OdDbObjectIdArray& ids);

// While it lives they are highlighted, and the UCS lies in their plane.
class MLeadersAtWork {
 public:
  // Typed coordinates count from the origin of that plane, or from the first content.
  explicit MLeadersAtWork(const OdDbObjectIdArray& ids, bool countsFromContent = false);
  MLeadersAtWork(const MLeadersAtWork&) = delete;

 private:
  const Highlighted highlighted_;
  std::optional<TemporaryUcs> ucs_;
};
