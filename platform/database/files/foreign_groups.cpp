#include "database/files/foreign_groups.h"

#include "database/object.h"
#include "database/proxy.h"

namespace {

// Notes which groups an object writes.
class GroupPlaces final : public OdDbDxfFiler {
 public:
  std::set<std::pair<OdString, int>> places;
  OdDb::FilerType filerType() const override { return OdDb::kDxfFileFiler; }

 private:
  void note(int group) { places.emplace(marker_, group); }
  void writeString(int group, std::wstring_view value) override {
    if (group == 100) marker_ = value;
    note(group);
  }
  void writeInteger(int group, int64_t) override { note(group); }
  void writeDouble(int group, double) override { note(group); }
  void writePoint3d(int group, const OdGePoint3d&) override { note(group); }
  void writeBytes(int group, std::span<const uint8_t>) override { note(group); }
  void writeObjectId(int group, OdDbObjectId) override { note(group); }
  void writeName(int group, OdDbObjectId) override { note(group); }

  OdString marker_;
};

// What the file says of an entity in other places too.
bool isRepeated(const OdString& marker, int group) {
  if (group == 66) return true;  // that parts follow
  return marker == L"AcDbEntity" && (group == 67 || group == 410);
}

// Of an entity, for programs that don't know its class, or of a block: a change would make it wrong.
bool isPicture(const OdString& marker, int group) {
  return (marker == L"AcDbEntity" && (group == 92 || group == 160 || group == 310)) ||
         (marker == L"AcDbBlockTableRecord" && group == 310);
}

// Calls for each unread group in its class; ends when that gives false, or at a list, whose name decides.
template <class Take>
bool forEachUnread(std::span<const DxfItem> items, Take&& take) {
  std::string_view marker;
  for (const DxfItem& item : items) {
    if (item.group >= 1000) break;
    if (item.group == 100 && item.kind == DxfItem::kText) marker = {item.text, item.length};
    if (item.group == 101 || item.group == 102) return false;
    if (!item.wasRead && !take(marker, item.group)) return false;
  }
  return true;
}

bool isAmong(const auto& known, std::string_view marker, int group) {
  return std::any_of(known.begin(), known.end(),
                     [&](const auto& unread) { return unread.group == group && unread.marker == marker; });
}

}  // namespace

bool UsualGroups::has(const OdRxClass* type, std::span<const DxfItem> items) const {
  const auto known = usual_.find(type);
  return known != usual_.end() && forEachUnread(items, [&](std::string_view marker, int group) {
           return isAmong(known->second, marker, group);
         });
}

void UsualGroups::note(const OdRxClass* type, std::span<const DxfItem> items) {
  constexpr size_t most = 50;
  std::vector<Unread>& usual = usual_[type];
  forEachUnread(items, [&](std::string_view marker, int group) {
    if (usual.size() < most && !isAmong(usual, marker, group)) usual.push_back({std::string(marker), group}), ++count_;
    return true;
  });
}

bool ForeignGroupFinder::isOwn(const OdDbObject& object, const OdString& marker, int group) {
  Known& known = classes_[object.isA()];
  const Place place(marker, group);
  if (known.own.contains(place)) return true;
  if (known.foreign.contains(place)) return false;
  GroupPlaces written;
  object.dxfOutFields(written);
  known.own.merge(written.places);
  // Without markers a group may belong to any class of the object.
  const auto isHere = [&](const Place& own) { return own.second == group; };
  if (known.own.contains(place) || (marker.empty() && std::ranges::any_of(known.own, isHere))) return true;
  known.foreign.insert(place);
  return false;
}

std::shared_ptr<const ForeignGroups> ForeignGroupFinder::find(const OdDbObject& object, OdDbDxfFiler& filer) {
  auto found = std::make_shared<ForeignGroups>();
  ForeignGroups::Part part;
  const auto finish = [&] {
    if (part.isForeign || !part.groups.empty()) found->parts.push_back(std::move(part));
    part = {};
  };
  const bool isProxy = ProxyHolder::of(object);
  enum { kNone, kKnown, kForeign } braces = kNone;  // the list that we are in
  bool isEmbedded = false;
  while (int group = filer.nextItemOfAnyClass()) {
    if (group == 100) {
      const bool isKnown = filer.wasItemRead();
      const OdString marker = filer.rdString();
      finish();
      part.marker = marker;
      part.isForeign = !isKnown && !isOwn(object, marker, 100);
      isEmbedded = false;
      continue;
    }
    // An embedded object repeats what its owner holds: after a change of the owner it would be wrong.
    isEmbedded |= group == 101;
    if (isEmbedded || group == OdDbDxfFiler::kPart) continue;
    if (group == 102 && (part.marker.empty() || !filer.wasItemRead())) {
      const OdString list = filer.rdString();
      // Which references show a block changes with each of them.
      const bool isKnown = list == L"{ACAD_REACTORS" || list == L"{ACAD_XDICTIONARY" || list == L"{BLKREFS";
      if (list.starts_with(L'{')) braces = isKnown ? kKnown : kForeign;
      if (braces == kForeign) part.groups.emplace_back(102, list.c_str());
      if (!list.starts_with(L'{')) braces = kNone;
    } else if (braces == kForeign) {
      filer.rdResBufs(part.groups);
    } else if (braces == kNone && !filer.wasItemRead() &&
               (part.isForeign || (!isRepeated(part.marker, group) && (isProxy || !isPicture(part.marker, group)) &&
                                   !isOwn(object, part.marker, group)))) {
      filer.rdResBufs(part.groups);
    }
  }
  finish();
  return found->parts.empty() ? nullptr : found;
}
