#include "database/files/foreign_groups.h"

#include "database/files/file_filer.h"
#include "database/files/kept_groups.h"
#include "database/object.h"
#include "database/proxy.h"

namespace {

// Notes which groups an object writes.
class GroupPlaces final : public OdDbDxfFiler {
 public:
  // Without markers a group may belong to any class of the object.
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

// Calls for each unread group in its class; ends when that gives false, or at an embedded object.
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
    if (item.group == 100 || item.group == 101) begin = nullptr;  // what is still open is no list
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
    if (usual.size() < most && !isAmong(usual, marker, group)) usual.push_back({std::string(marker), group}), ++count_;
    return true;
  });
}

// Notes as read what the classes of the object make anew with each writing, like the number of its points, and what
// they would read behind their other groups, where the next file has it.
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
  for (const DxfItem* item : own) again.push_back(*item), again.back().wasRead = false;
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
    // Which references show a block changes with each of them, and our own lists stand in front of all classes.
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
  const bool isShared = !lists.empty() && !filer.form().isDxf && lists.front().groups.front() == sharedForeignGroups;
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
  bool isForeign = false, isEmbedded = false;  // the class at hand; the object in it
  const auto keepFrom = [&](std::span<DxfItem> some) {
    filer.take(some);
    while (const int group = filer.nextItemOfAnyClass()) {
      const bool wasRead = filer.wasItemRead();
      if (group == 100) isForeign = !wasRead, isEmbedded = false;
      // An embedded object repeats what its owner holds: after a change of the owner it would be wrong.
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
