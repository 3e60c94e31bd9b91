#include "database/files/foreign_groups.h"

#include "database/files/file_filer.h"
#include "database/files/group_buffer.h"
#include "database/object.h"
#include "database/proxy.h"

namespace {

// Records which groups an object writes.
class GroupPlaces final : public OdDbDxfFiler {
 public:
  // Without a marker, the group may belong to any class of the object.
  bool has(const OdString& marker, int group) const {
    const auto isHere = [&](const auto& place) { return place.second == group; };
    return places_.contains({marker, group}) || (marker.empty() && std::ranges::any_of(places_, isHere));
  }
  OdDb::FilerType filerType() const override { return OdDb::kDxfFileFiler; }

 private:
  void note(int group) { places_.emplace(marker_, group); }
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
  std::set<std::pair<OdString, int>> places_;
};

// Information about an entity that the file also stores elsewhere.
bool isRepeated(const OdString& marker, int group) {
  if (group == 66) return true;  // subentities follow
  return marker == L"AcDbEntity" && (group == 67 || group == 410);
}

// Preview graphics of an entity or block for other programs. They would be wrong after a change,
// so they aren't preserved.
bool isPicture(const OdString& marker, int group) {
  return (marker == L"AcDbEntity" && (group == 92 || group == 160 || group == 310)) ||
         (marker == L"AcDbBlockTableRecord" && group == 310);
}

// Calls `take` for each unread group with its class. Stops when that returns false, or at an embedded object.
template <class Take>
bool forEachUnread(std::span<const DxfItem> items, Take&& take) {
  std::string_view marker;
  for (const DxfItem& item : items) {
    if (item.group >= 1000) break;
    if (item.group == 100 && item.kind == DxfItem::kText) marker = {item.text, item.length};
    if (item.group == 101) return false;
    if (!item.wasRead && !take(marker, item.group)) return false;
  }
  return true;
}

bool isAmong(const auto& known, std::string_view marker, int group) {
  return std::any_of(known.begin(), known.end(),
                     [&](const auto& unread) { return unread.group == group && unread.marker == marker; });
}

size_t memoryOf(const OdResBufList& groups) {
  size_t size = groups.size() * sizeof(OdResBuf);
  for (const OdResBuf& item : groups) {
    if (const auto* text = std::get_if<OdString>(&item.value)) size += text->size() * sizeof(wchar_t);
    if (const auto* bytes = std::get_if<std::vector<uint8_t>>(&item.value)) size += bytes->size();
  }
  return size;
}

}  // namespace

const OdResBuf sharedForeignGroups(102, L"{TARN_SHARED");

size_t ForeignGroups::memory() const {
  size_t size = 0;
  for (const Part& part : parts) size += memoryOf(part.groups) + memoryOf(part.others);
  return size;
}

static bool isOurs(const DxfItem& list) {
  return textOf(list) == "{ACAD_REACTORS" || textOf(list) == "{ACAD_XDICTIONARY";
}

std::vector<std::span<DxfItem>> foreignLists(std::span<DxfItem> items) {
  std::vector<std::span<DxfItem>> lists;
  DxfItem* begin = nullptr;
  bool isInClass = false;
  for (DxfItem& item : items) {
    if (item.group >= 1000) break;
    if (item.group == 100 || item.group == 101) begin = nullptr;  // a missing end brace: not a list
    isInClass |= item.group == 100;
    if (item.group != 102) continue;
    const bool opens = textOf(item).starts_with('{');
    if (begin && !opens) lists.emplace_back(std::exchange(begin, nullptr), &item + 1);
    if (!begin && opens && (isInClass || !isOurs(item))) begin = &item;
  }
  return lists;
}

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
    if (usual.size() < most && !isAmong(usual, marker, group)) {
      usual.push_back({std::string(marker), group});
      ++count_;
    }
    return true;
  });
}

// Marks groups as read that the object's classes will write themselves: derived values like the number of points, and
// groups that they would read at another position.
static void noteOwn(const OdDbObject& object, FileReader& filer, std::span<DxfItem> items) {
  std::vector<DxfItem*> own;
  bool isForeign = false;
  for (DxfItem& item : items) {
    if (item.group >= 1000) break;
    if (item.group == 100) isForeign = !item.wasRead;
    if (!isForeign && item.group != OdDbDxfFiler::kPart) own.push_back(&item);
  }
  const auto wasRead = [](const DxfItem* item) { return item->wasRead; };
  if (std::ranges::all_of(own, wasRead)) return;
  GroupPlaces written;
  object.dxfOutFields(written);
  const auto begins = [](const DxfItem* item) { return item->group == 100 || item->group == 101; };
  for (auto begin = own.begin(); begin != own.end();) {
    const OdString marker = begins(*begin) ? fromUtf8(textOf(**begin)) : OdString();
    const auto end = std::find_if(begin + 1, own.end(), begins);
    std::for_each(begin, end, [&](DxfItem* item) { item->wasRead |= written.has(marker, item->group); });
    std::stable_partition(begin, end, wasRead);
    begin = end;
  }
  std::vector<DxfItem> again;
  for (const DxfItem* item : own) {
    again.push_back(*item);
    again.back().wasRead = false;
  }
  std::unique_ptr<OdRxObject> made = object.isA()->create();
  filer.take(again);
  castOwned<OdDbObject>(made)->dxfInFields(filer);
  for (size_t i = 0; i < own.size(); ++i) own[i]->wasRead |= again[i].wasRead;
}

std::span<DxfItem> ForeignGroupFinder::withoutLists(std::span<DxfItem> items, bool keepsAll, FileReader& filer,
                                                    std::vector<ForeignList>& lists) {
  const auto kept = std::ranges::find_if(
      items, [&](const DxfItem& item) { return keepsAll && item.group == 100 && textOf(item) != "AcDbEntity"; });
  const std::vector<std::span<DxfItem>> found = foreignLists({items.begin(), kept});
  if (found.empty()) return items;
  withoutLists_.clear();
  DxfItem* next = items.data();
  for (const std::span<DxfItem> list : found) {
    withoutLists_.insert(withoutLists_.end(), next, list.data());
    next = list.data() + list.size();
    // The list of references to a block is regenerated, and our own lists precede all classes.
    if (isOurs(list.front()) || textOf(list.front()) == "{BLKREFS") continue;
    filer.take(list);
    OdResBufList& groups = lists.emplace_back(ForeignList{withoutLists_.size(), {}}).groups;
    while (filer.nextItemOfAnyClass()) filer.rdResBufs(groups);
  }
  withoutLists_.insert(withoutLists_.end(), next, items.data() + items.size());
  return withoutLists_;
}

std::shared_ptr<const ForeignGroups> ForeignGroupFinder::find(const OdDbObject& object, FileReader& filer,
                                                              std::span<DxfItem> items,
                                                              std::span<const ForeignList> lists) {
  using Shared = std::shared_ptr<const ForeignGroups>;
  const bool isShared =
      !lists.empty() && filer.form().isNative() && lists.front().groups.front() == sharedForeignGroups;
  const int64_t number = isShared ? lists.front().groups[1].integer() : -1;
  if (isShared) {
    lists = lists.subspan(1);
    const std::any known = filer.shared().find(number);
    if (const auto* foreign = std::any_cast<Shared>(&known)) return *foreign;
  }
  auto found = std::make_shared<ForeignGroups>();
  std::vector<ForeignGroups::Part>& parts = found->parts;
  parts.emplace_back();
  noteOwn(object, filer, items);
  const bool isProxy = ProxyHolder::of(object);
  // isForeign: the current class is unknown; isEmbedded: within an embedded object.
  bool isForeign = false, isEmbedded = false;
  const auto keepFrom = [&](std::span<DxfItem> some) {
    filer.take(some);
    while (const int group = filer.nextItemOfAnyClass()) {
      const bool wasRead = filer.wasItemRead();
      if (group == 100) {
        isForeign = !wasRead;
        isEmbedded = false;
      }
      // Not preserved: an embedded object repeats data of its owner, so it would be outdated after a change.
      isEmbedded |= group == 101;
      if (wasRead && group == 100) parts.push_back({filer.rdString(), {}, {}});
      if (wasRead || isEmbedded || group == OdDbDxfFiler::kPart) continue;
      ForeignGroups::Part& part = parts.back();
      if (isForeign) {
        filer.rdResBufs(part.others);
      } else if (!isRepeated(part.marker, group) && (isProxy || !isPicture(part.marker, group))) {
        filer.rdResBufs(part.groups);
      }
    }
  };
  size_t next = 0;
  for (const auto& [place, list] : lists) {
    keepFrom(items.subspan(next, place - next));
    next = place;
    parts.back().others.insert(parts.back().others.end(), list.begin(), list.end());
  }
  keepFrom(items.subspan(next));
  const bool isEmpty = std::ranges::all_of(
      parts, [](const ForeignGroups::Part& part) { return part.groups.empty() && part.others.empty(); });
  if (isShared) filer.shared().store(number, Shared(found));
  return isEmpty ? nullptr : found;
}
