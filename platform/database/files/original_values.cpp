#include "database/files/original_values.h"

#include "database/files/drawing_reader.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_input.h"
#include "database/files/dwg_objects.h"
#include "database/files/unchanged_dwg.h"

namespace {

using Items = std::span<const DxfItem>;

bool isAlike(const DxfItem& a, const DxfItem& b) { return a.group == b.group && a.kind == b.kind; }

bool isSame(const DxfItem& a, const DxfItem& b) {
  constexpr double rounded = 1e-10;  // measured or turned anew
  if (!isAlike(a, b)) return false;
  if (a.kind == DxfItem::kText || a.kind == DxfItem::kBytes) return textOf(a) == textOf(b);
  if (a.kind == DxfItem::kReal) return std::abs(a.real[0] - b.real[0]) <= rounded * std::abs(a.real[0]);
  return a.kind == DxfItem::kPoint ? std::ranges::equal(a.real, b.real) : a.integer == b.integer;
}

// Classes, the picture of an entity, and what tables consist of. Some classes have two parts, which files join.
bool beginsPart(const DxfItem& item, const DxfItem& last) {
  constexpr int picture = 160;
  constexpr std::string_view ofTables[] = {"COLUMN", "ROW", "CELL"};
  if (item.group == 100) return textOf(item) != textOf(last);
  return item.group == picture ||
         ((item.group == 300 || item.group == 301) && std::ranges::find(ofTables, textOf(item)) != std::end(ofTables));
}

std::vector<Items> partsOf(Items items) {
  std::vector<Items> parts;
  for (auto begin = items.begin(); begin != items.end();) {
    const auto end =
        std::find_if(begin + 1, items.end(), [&](const DxfItem& item) { return beginsPart(item, *begin); });
    parts.emplace_back(begin, end);
    begin = end;
  }
  return parts;
}

using PartsByMark = std::map<std::string_view, std::vector<Items>>;
PartsByMark byMark(Items items) {
  PartsByMark parts;
  for (Items part : partsOf(items)) parts[textOf(part.front())].push_back(part);
  return parts;
}

class Restorer {
 public:
  // Whether the lists have the order of the file, which the numbers in them determine.
  Restorer(const DwgIndex& index, bool isInOrder) : index_(index), isInOrder_(isInOrder) {}

  std::vector<DxfItem> restored(Items now, Items before, Items inFile) const {
    const PartsByMark all = byMark(now), known = byMark(before), stored = byMark(inFile);
    std::map<std::string_view, size_t> next;
    std::vector<DxfItem> items;
    for (Items part : partsOf(now)) {
      const std::string_view mark = textOf(part.front());
      const size_t count = all.at(mark).size(), i = next[mark]++;
      const auto was = known.find(mark), file = stored.find(mark);
      const bool isKnown = was != known.end() && file != stored.end() && was->second.size() == count &&
                           file->second.size() == count && mark != "AcDbModelerGeometry";
      isKnown ? add(items, part, was->second[i], file->second[i]) : add(items, part);
    }
    return items;
  }

 private:
  static void add(std::vector<DxfItem>& items, Items part) { items.insert(items.end(), part.begin(), part.end()); }

  void add(std::vector<DxfItem>& items, Items now, Items before, Items inFile) const {
    const auto fits = [&](const DxfItem& item) {
      const auto stored = std::ranges::find(inFile, item.group, &DxfItem::group);
      return stored == inFile.end() || stored->kind == item.kind;
    };
    const auto isThere = [&](const DxfItem& item) { return isHeld(item); };
    if (std::ranges::equal(now, before, isSame) && std::ranges::all_of(now, fits) &&
        std::ranges::all_of(inFile, isThere))
      return add(items, inFile);
    const size_t first = items.size();
    add(items, now);
    const std::span<DxfItem> all(items.begin() + ptrdiff_t(first), items.end());
    if (std::ranges::equal(now, before, isAlike) && std::ranges::equal(now, inFile, isAlike)) {
      for (size_t i = 0; i < all.size(); ++i) {
        // The number beside an exact colour is the nearest one.
        const bool isNumber = i + 1 < all.size() && now[i + 1].group == now[i].group + exactColorGroup;
        if (!isNumber || isSame(now[i + 1], before[i + 1])) restore(all[i], before[i], inFile[i]);
      }
    } else if (!isInOrder_) {
      restoreByNumber(all, before, inFile);
    }
  }

  bool isHeld(const DxfItem& item) const {
    return item.kind != DxfItem::kHandle || !item.integer || index_.isHeld(uint64_t(item.integer));
  }

  void restore(DxfItem& now, const DxfItem& before, const DxfItem& inFile) const {
    if (isSame(now, before) && isAlike(now, inFile) && isHeld(inFile)) now = inFile;
  }

  // Whole numbers may be those of values that follow, so they stay.
  void restoreByNumber(std::span<DxfItem> now, Items before, Items inFile) const {
    std::set<int> groups;
    for (const DxfItem& item : now)
      if (item.kind != DxfItem::kInteger) groups.insert(item.group);
    for (int group : groups) {
      const auto isOne = [&](const DxfItem& item) { return item.group == group; };
      const auto count = std::ranges::count_if(now, isOne);
      if (std::ranges::count_if(before, isOne) != count || std::ranges::count_if(inFile, isOne) != count) continue;
      auto was = before.begin(), file = inFile.begin();
      for (DxfItem& item : now) {
        if (!isOne(item)) continue;
        was = std::find_if(was, before.end(), isOne);
        file = std::find_if(file, inFile.end(), isOne);
        restore(item, *was++, *file++);
      }
    }
  }

  const DwgIndex& index_;
  const bool isInOrder_;
};

Items ownItems(Items items) {  // behind the references that all objects have, and without data of applications
  const auto end = std::ranges::find_if(items, [](const DxfItem& item) { return item.group >= 1000; });
  return {std::ranges::find(items.begin(), end, 100, &DxfItem::group), end};
}

// The contents of tables are objects of their own, except in files.
constexpr std::string_view contents = "TABLECONTENT", contentsInFile = "TableCells";

std::vector<DxfItem> withoutMarkers(Items items) {
  std::vector<DxfItem> kept;
  for (const DxfItem& item : ownItems(items)) {
    if (item.group == 100 && textOf(item) == "AcDbTableContent") break;
    if (item.group != 100) kept.push_back(item);
  }
  return kept;
}

}  // namespace

void OriginalValues::restoreIn(std::span<BufferedObject> objects, const DwgIndex& index, const FileForm& form) {
  const UnchangedDwg& unchanged = *UnchangedDwg::in(form);
  std::unordered_map<uint64_t, BufferedObject*> changed;
  for (BufferedObject& object : objects)
    if (object.handle && unchanged.isInFile(object.handle) && !unchanged.has(object.handle))
      changed.emplace(object.handle, &object);
  if (changed.empty()) return;
  const auto isChanged = [&](uint64_t handle) { return changed.contains(handle); };
  OdDbDatabase drawing(false);
  DwgInput input(unchanged.file(), isChanged);
  if (readDrawing(drawing, input, true).result) return;
  prepareForOthers(drawing, form.version, true);
  GroupBuffer groups;
  writeObjects(drawing, groups, form);
  const std::vector<BufferedObject> all = groups.objects();
  FileForm newFile = form;
  newFile.unchanged = nullptr;
  const DwgIndex before(all, newFile);
  std::unordered_map<uint64_t, const BufferedObject*> known;
  for (const BufferedObject& object : all) known.emplace(object.handle, &object);

  const Restorer classes(index, false), tables(index, true);
  for (DwgInput file(unchanged.file(), isChanged); file.next();) {
    const auto at = changed.find(headOf(file.type(), file.items()).handle);
    const auto was = at == changed.end() ? known.end() : known.find(at->first);
    if (was == known.end() || at->second->type != file.type() || was->second->type != file.type()) continue;
    for (DxfItem& item : file.items()) {
      const bool isText = item.kind == DxfItem::kText || item.kind == DxfItem::kBytes;
      if (isText) item.text = texts_.emplace_back(item.text, item.length).data();
    }
    const Items inFile = ownItems(file.items());
    const auto replace = [&](BufferedObject& object, const std::vector<DxfItem>& own) {
      const Items old = ownItems(object.items);
      std::vector<DxfItem> items(object.items.data(), old.data());
      items.insert(items.end(), own.begin(), own.end());
      items.insert(items.end(), old.data() + old.size(), object.items.data() + object.items.size());
      object.items = items_.emplace_back(std::move(items));
    };
    replace(*at->second, classes.restored(ownItems(at->second->items), ownItems(was->second->items), inFile));

    const BufferedObject *now = index.addition(at->first, contents), *old = before.addition(at->first, contents);
    const auto isContents = [](const DxfItem& item) { return item.group == 100 && textOf(item) == contentsInFile; };
    const auto cells = std::ranges::find_if(inFile, isContents);
    if (!now || !old || cells == inFile.end()) continue;
    const auto end = std::ranges::find(cells + 1, inFile.end(), 100, &DxfItem::group);
    std::vector<DxfItem> own =
        tables.restored(withoutMarkers(now->items), withoutMarkers(old->items), {cells + 1, end});
    own.insert(own.begin(), *cells);
    replace(objects[size_t(now - objects.data())], own);
  }
}
