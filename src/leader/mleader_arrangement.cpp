#include "leader/mleader_arrangement.h"

#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "editor/picking.h"
#include "graphics/draw.h"

void MLeaderArrangementPreview::add(OdDbObjectId id) {
  auto object = open<OdDbMLeader>(id);
  if (object) members.push_back(std::make_unique<Member>(Member{id, *object, *object}));
}
void MLeaderArrangementPreview::restart() {
  for (const auto& member : members) member->shown = member->original;
}
void MLeaderArrangementPreview::writeBack() const {
  for (const auto& member : members) {
    if (auto stored = open<OdDbMLeader>(member->id, OdDb::kForWrite)) stored->copyFrom(&member->shown);
  }
}
bool MLeaderArrangementPreview::subWorldDraw(OdGiWorldDraw* draw) const {
  for (const auto& member : members) draw->geometry().draw(&member->shown);
  return true;
}

// Returns the largest group of coplanar multileaders; among equal groups, the one that was selected first.
static OdDbObjectIdArray largestGroup(const OdDbObjectIdArray& ids) {
  std::vector<std::pair<OdGePlane, OdDbObjectIdArray>> groups;
  for (OdDbObjectId id : ids) {
    auto object = open<OdDbMLeader>(id);
    if (!object) continue;
    const auto group =
        std::ranges::find_if(groups, [&](const auto& other) { return other.first.isCoplanarTo(object->plane()); });
    if (group == groups.end())
      groups.push_back({object->plane(), {id}});
    else
      group->second.append(id);
  }
  const auto largest = std::ranges::max_element(
      groups, [](const auto& a, const auto& b) { return a.second.length() < b.second.length(); });
  return largest == groups.end() ? OdDbObjectIdArray() : largest->second;
}

static constexpr Text noMultileader{0, L"\nNo multileader that fits is among these objects."};

HostStatus selectMLeaders(RxCommand& command, const Text& prompt, const Text& notCoplanar, OdDbObjectIdArray& ids) {
  SelectionPrompts prompts;
  prompts.add = prompt;
  SelectionSet selection;
  const SelectionSet first = kvedSSGetFirst();
  for (OdDbObjectId id : first.ids()) {
    if (!command.rejectSelectedObject(id) && !lmutads::isObjLocked(id)) selection.add(id);
  }
  clearPickfirst();
  while (selection.isEmpty()) {
    struct Filter final : RxCommand {
      explicit Filter(RxCommand& command) : command(command) { installSelectionFilter(); }
      const wchar_t* internalName() const override { return command.internalName(); }
      int execute() override { return RTNORM; }
      bool rejectSelectedObject(OdDbObjectId id) override {
        return command.rejectSelectedObject(id) && (hasRejected = true);
      }
      void reportRejectedObjects(const OdDbObjectIdArray& selected, const OdDbObjectIdArray& newlySelected,
                                 const OdDbObjectIdArray& rejected) override {
        command.reportRejectedObjects(selected, newlySelected, rejected);
      }
      RxCommand& command;
      bool hasRejected = false;
    } filter(command);
    const PreferredObjects wanted([&](OdDbObjectId id) { return !command.rejectSelectedObject(id); });
    const HostStatus status = kvedSSGet(L":L:R:C:$", prompts, selection);
    if (status == RTCAN) return RTCAN;
    if (status == RTNORM || !selection.isEmpty()) continue;
    if (!filter.hasRejected) return RTNONE;
    kvutPrintf(noMultileader);
  }
  ids = largestGroup(selection.ids());
  if (const int left = selection.length() - ids.length(); left > 0) kvutPrintf(notCoplanar, left);
  return ids.isEmpty() ? RTNONE : RTNORM;
}

// Keeps the current UCS if it is parallel to the multileaders, so that coordinates keep their meaning for the user.
ScopedMLeaderUcs::ScopedMLeaderUcs(const OdDbObjectIdArray& ids, bool countsFromContent)
    : highlighted_(SelectionSet(ids)) {
  auto first = open<OdDbMLeader>(ids[0]);
  if (!first || isUcsNormal(first->normal())) return;
  OdGePoint3d origin;
  OdGeVector3d x, y;
  const OdGePlane plane = first->plane();
  plane.get(origin, x, y);
  if (!countsFromContent) origin = OdGePoint3d::kOrigin.project(plane, plane.normal());
  ucs_.emplace(OdGeMatrix3d::coordSystem(countsFromContent ? first->contentPoint() : origin, x, y, first->normal()));
}
