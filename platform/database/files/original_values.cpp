#include "database/files/original_values.h"

#include <charconv>

#include "database/files/drawing_reader.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_input.h"
#include "database/files/dwg_objects.h"
#include "database/files/unchanged_dwg.h"

namespace {

using Items = std::span<const DxfItem>;

bool isAlike(const DxfItem& a, const DxfItem& b) { return a.group == b.group && a.kind == b.kind; }

bool isSame(const DxfItem& a, const DxfItem& b) {
  constexpr double rounded = 1e-10;  // relative error of recomputed values
  if (!isAlike(a, b)) return false;
  if (a.kind == DxfItem::kText || a.kind == DxfItem::kBytes) return textOf(a) == textOf(b);
  if (a.kind == DxfItem::kReal) return std::abs(a.real[0] - b.real[0]) <= rounded * std::abs(a.real[0]);
  return a.kind == DxfItem::kPoint ? std::ranges::equal(a.real, b.real) : a.integer == b.integer;
}

// A part begins at a subclass marker, at the preview of an entity, or at a column, row or cell of a table. A
// second marker of the same class continues the part.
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

// Values of solids are never restored: a body can be stored in several forms, and the stored history refers to the
// solid's former position.
bool isOfSolid(std::string_view mark) { return mark == "AcDbModelerGeometry" || mark == "AcDb3dSolid"; }

std::string_view markOf(Items part) { return beginsPart(part.front(), {}) ? textOf(part.front()) : std::string_view(); }

using PartsByMark = std::map<std::string_view, std::vector<Items>>;
PartsByMark byMark(Items items) {
  PartsByMark parts;
  for (Items part : partsOf(items)) parts[markOf(part)].push_back(part);
  return parts;
}

// A reference is only equal if its object comes from the file, since a new object may have got the same handle.
bool isKept(const DxfItem& item, const OriginalValues::IsFromFile& isFromFile) {
  return item.kind != DxfItem::kHandle || !item.integer || isFromFile(uint64_t(item.integer));
}

class Restorer {
 public:
  // `isInOrder`: all lists have the order of the file. Values aren't restored one by one then, as counts among them
  // determine what follows.
  Restorer(const OriginalValues::IsFromFile& isFromFile, bool isInOrder)
      : isFromFile_(isFromFile), isInOrder_(isInOrder) {}

  std::vector<DxfItem> restored(Items now, Items before, Items inFile) const {
    const PartsByMark all = byMark(now), known = byMark(before), stored = byMark(inFile);
    std::map<std::string_view, size_t> next;
    std::vector<DxfItem> items;
    for (Items part : partsOf(now)) {
      const std::string_view mark = markOf(part);
      const size_t count = all.at(mark).size(), i = next[mark]++;
      const auto was = known.find(mark), file = stored.find(mark);
      const bool isKnown = was != known.end() && file != stored.end() && was->second.size() == count &&
                           file->second.size() == count && !isOfSolid(mark);
      if (isKnown)
        add(items, part, was->second[i], file->second[i]);
      else
        add(items, part);
    }
    return items;
  }

 private:
  static void add(std::vector<DxfItem>& items, Items part) { items.insert(items.end(), part.begin(), part.end()); }

  void add(std::vector<DxfItem>& items, Items now, Items before, Items inFile) const {
    if (std::ranges::equal(before, inFile, isSame))
      return add(items, now);  // the class supports everything in the file
    const size_t first = items.size();
    if (patch(items, now, before, inFile)) return;
    items.resize(first);
    add(items, now);
    if (isInOrder_) return;
    restoreByNumber(std::span(items).subspan(first), before, inFile);
    std::ranges::copy_if(inFile, std::back_inserter(items),
                         [](const DxfItem& item) { return item.group == onlyInDwg; });
  }

  bool hasChanged(Items now, Items before, size_t i) const {
    // The colour index before an exact colour is only the nearest match, so it changes along with the exact colour.
    const bool isNumber = i + 1 < now.size() && now[i + 1].group == now[i].group + exactColorGroup;
    return !isSame(now[i], before[i]) || !isKept(now[i], isFromFile_) || (isNumber && hasChanged(now, before, i + 1));
  }

  // Appends the groups of the file, replacing the values that have changed. Returns false if that isn't possible:
  // changed groups are missing in the file or stored differently, such as long texts that DXF splits, or the file has
  // points that the class doesn't support, which would be wrong after a change.
  bool patch(std::vector<DxfItem>& items, Items now, Items before, Items inFile) const {
    if (!std::ranges::equal(now, before, isAlike)) return false;
    const auto places = byGroup(now), stored = byGroup(inFile);
    const auto isKnownPoint = [&](const auto& group) {
      const auto at = places.find(group.first);
      return inFile[group.second.front()].kind != DxfItem::kPoint ||
             (at != places.end() && at->second.size() == group.second.size());
    };
    const size_t first = items.size();
    add(items, inFile);
    bool isChanged = false;
    for (const auto& [group, all] : places) {
      const auto same = stored.find(group);
      const bool isLost =
          same == stored.end() && !std::ranges::all_of(all, [&](size_t i) { return isNothing(now[i]); });
      if (isLost && !isInOrder_) return false;
      if (same != stored.end() && inFile[same->second.front()].kind != now[all.front()].kind) return false;
      if (std::ranges::none_of(all, [&](size_t i) { return hasChanged(now, before, i); })) continue;
      isChanged = true;
      if (same == stored.end() || same->second.size() != all.size()) return false;
      if (now[all.front()].kind == DxfItem::kText && !hasSameTexts(now, inFile)) return false;
      // The class may store lists in another order than the file.
      const auto isInPlace = [&](size_t i, size_t place) { return isSame(before[i], inFile[place]); };
      if (all.size() > 1 && !std::ranges::equal(all, same->second, isInPlace)) return false;
      for (size_t i = 0; i < all.size(); ++i)
        if (hasChanged(now, before, all[i])) items[first + same->second[i]] = now[all[i]];
    }
    return !isChanged || std::ranges::all_of(stored, isKnownPoint);
  }

  using Places = std::map<int, std::vector<size_t>>;
  static Places byGroup(Items items) {
    Places places;
    for (size_t i = 0; i < items.size(); ++i) places[items[i].group].push_back(i);
    return places;
  }

  static bool isNothing(const DxfItem& item) {
    if (item.kind == DxfItem::kText || item.kind == DxfItem::kBytes) return item.length == 0;
    return item.kind == DxfItem::kReal || item.kind == DxfItem::kPoint ? std::ranges::count(item.real, 0) == 3
                                                                       : item.integer == 0;
  }

  static bool hasSameTexts(Items a, Items b) {
    return std::ranges::count(a, DxfItem::kText, &DxfItem::kind) ==
           std::ranges::count(b, DxfItem::kText, &DxfItem::kind);
  }

  // Restores single values whose group occurs only once. Leaves out integers, which may be counts of the values that
  // follow, and texts, which may be pieces of longer ones.
  void restoreByNumber(std::span<DxfItem> now, Items before, Items inFile) const {
    const auto places = byGroup(now), known = byGroup(before), stored = byGroup(inFile);
    for (const auto& [group, all] : places) {
      const auto was = known.find(group), file = stored.find(group);
      DxfItem& item = now[all.front()];
      if (all.size() > 1 || item.kind == DxfItem::kInteger || item.kind == DxfItem::kText) continue;
      if (was == known.end() || was->second.size() > 1 || file == stored.end() || file->second.size() > 1) continue;
      const DxfItem& old = inFile[file->second.front()];
      const bool isKnown = isKept(item, isFromFile_) && isKept(old, isFromFile_);
      if (isKnown && isSame(item, before[was->second.front()]) && isAlike(item, old)) item = old;
    }
  }

  const OriginalValues::IsFromFile& isFromFile_;
  const bool isInOrder_;
};

Items ownItems(Items items) {  // from the first subclass marker up to the extended data
  const auto end = std::ranges::find_if(items, [](const DxfItem& item) { return item.group >= 1000; });
  return {std::ranges::find(items.begin(), end, 100, &DxfItem::group), end};
}

Items dataOf(Items items) {  // the extended data
  return {std::ranges::find_if(items, [](const DxfItem& item) { return item.group >= 1000; }), items.end()};
}

Items withoutHead(Items own) {  // without the common properties of entities
  const bool isEntity = !own.empty() && textOf(own.front()) == "AcDbEntity";
  return isEntity ? Items(std::ranges::find(own.begin() + 1, own.end(), 100, &DxfItem::group), own.end()) : own;
}

// Whether an object has changed only in common properties such as the layer. Always false for containers, tables and
// styles of multilines, whose bits depend on other objects.
bool hasSameValues(const BufferedObject& now, const BufferedObject& before, Items inFile, const DwgIndex& index,
                   const OriginalValues::IsFromFile& isFromFile) {
  const bool isContainer = now.type == "BLOCK_RECORD" || now.type == "LAYOUT" || now.type.ends_with("TABLE") ||
                           now.type == "TABLESTYLE" || now.type == "MLINESTYLE" ||
                           !index.contents(now.handle).entities.empty();
  // Extended data determine whether a text is annotative, and thus where its columns are stored.
  const bool isOtherText = now.type == "MTEXT" && !std::ranges::equal(dataOf(now.items), dataOf(before.items), isSame);
  const auto isKnown = [&](const DxfItem& item) { return isKept(item, isFromFile); };
  const Items values = withoutHead(ownItems(now.items));
  return !isContainer && !isOtherText && std::ranges::equal(values, withoutHead(ownItems(before.items)), isSame) &&
         std::ranges::all_of(values, isKnown) && std::ranges::all_of(withoutHead(inFile), isKnown);
}

// How far an image or wipeout was moved, if that is the only change of its values.
std::optional<OdGeVector3d> movementOf(const BufferedObject& now, const BufferedObject& before, Items inFile,
                                       const DwgIndex& index, const OriginalValues::IsFromFile& isFromFile) {
  const DxfItem *place = now.find(10), *old = before.find(10);
  if ((now.type != "IMAGE" && now.type != "WIPEOUT") || !place || !old) return {};
  std::vector<DxfItem> items(now.items.begin(), now.items.end());
  items[size_t(place - now.items.data())] = *old;
  BufferedObject back = now;
  back.items = items;
  if (!hasSameValues(back, before, inFile, index, isFromFile)) return {};
  return OdGeVector3d(place->real[0] - old->real[0], place->real[1] - old->real[1], place->real[2] - old->real[2]);
}

// Since version 2013 modelling data of solids are stored in a section of their own.
bool hasSameBody(uint64_t solid, const DwgIndex& index) {
  const auto body = std::ranges::find(index.bodies(), solid, &StoredBodies::value_type::first);
  return body == index.bodies().end() || body->second == index.unchanged()->file().bodyOf(solid);
}

// Before version 2018, each column of a text is an object whose contents depend on this program's line breaks.
bool isFirstOfColumns(const BufferedObject& object) {
  return object.type == "MTEXT" && std::ranges::any_of(object.items, [](const DxfItem& item) {
           return item.group == 1000 && textOf(item).starts_with("ACAD_MTEXT_COLUMN");
         });
}

// This program writes the contents of a table as a separate object; .dwg files store them within the table.
constexpr std::string_view contents = "TABLECONTENT", contentsInFile = "TableCells";

std::vector<DxfItem> withoutMarkers(Items items) {
  std::vector<DxfItem> kept;
  for (const DxfItem& item : ownItems(items)) {
    if (item.group == 100 && textOf(item) == "AcDbTableContent") break;
    if (item.group != 100) kept.push_back(item);
  }
  return kept;
}

using ChangedObjects = std::unordered_map<uint64_t, BufferedObject*>;
ChangedObjects changedOnes(std::span<BufferedObject> objects, const UnchangedDwg& unchanged) {
  ChangedObjects changed;
  for (BufferedObject& object : objects) {
    const bool isInFile = object.handle && unchanged.isInFile(object.handle);
    if (isInFile && !unchanged.has(object.handle) && !isFirstOfColumns(object)) changed.emplace(object.handle, &object);
  }
  return changed;
}

// Objects that the changed entities refer to, such as the block with the lines of a dimension. They have to be read,
// too, since classes derive some values from them.
std::unordered_set<uint64_t> referencesOf(const ChangedObjects& changed, const DwgFile& file) {
  constexpr size_t least = 8;
  std::unordered_set<uint64_t> all;
  for (const auto& [handle, object] : changed) {
    const DwgFrame frame = file.frameOf(file.find(handle));
    BitInput references(file.objects(), frame.references, frame.end);
    while (file.typeOf(frame.type).isEntity && references.left() >= least) all.insert(references.handle().from(handle));
  }
  return all;
}

// The objects of the original file, as this program would write them if nothing had changed.
class ObjectsBefore {
 public:
  ObjectsBefore(DwgInput& file, FileForm form) {
    OdDbDatabase drawing(false);
    if (readDrawing(drawing, file).result) return;
    prepareForOthers(drawing, form.version, true);
    writeObjects(drawing, groups_, form);
    objects_ = groups_.objects();
    for (const BufferedObject& object : objects_) places_.emplace(object.handle, &object);
    form.unchanged = nullptr;
    index_.emplace(objects_, form);
  }
  const BufferedObject* find(uint64_t handle) const {
    const auto at = places_.find(handle);
    return at == places_.end() ? nullptr : at->second;
  }
  const BufferedObject* contentsOf(uint64_t table) const { return index_->addition(table, contents); }

 private:
  GroupBuffer groups_;
  std::vector<BufferedObject> objects_;
  std::unordered_map<uint64_t, const BufferedObject*> places_;
  std::optional<DwgIndex> index_;
};

std::string bytesOfHex(std::string_view digits) {
  std::string bytes;
  for (uint8_t byte = 0; digits.size() >= 2; digits.remove_prefix(2)) {
    std::from_chars(digits.data(), digits.data() + 2, byte, 16);
    bytes += char(byte);
  }
  return bytes;
}

}  // namespace

void OriginalValues::keepTexts(std::span<DxfItem> items, const DxfText& decoder, bool hasControls) {
  for (DxfItem& item : items) {
    const bool isText = item.kind == DxfItem::kText, isHex = item.kind == DxfItem::kHex;
    if (!isText && !isHex && item.kind != DxfItem::kBytes) continue;
    const std::string_view inFile(item.text, item.length);
    const std::string& text = texts_.emplace_back(isText  ? utf8(decoder.decode(inFile, hasControls))
                                                  : isHex ? bytesOfHex(inFile)
                                                          : std::string(inFile));
    if (isHex) item.kind = DxfItem::kBytes;
    item.text = text.data();
    item.length = uint32_t(text.size());
  }
}

void OriginalValues::replace(BufferedObject& object, Items own, Items data) {
  std::vector<DxfItem>& items = items_.emplace_back(object.items.data(), ownItems(object.items).data());
  items.insert(items.end(), own.begin(), own.end());
  items.insert(items.end(), data.begin(), data.end());
  object.items = items;
}

void OriginalValues::restoreCells(BufferedObject& now, const BufferedObject& before, Items inFile,
                                  const IsFromFile& isFromFile) {
  const auto isContents = [](const DxfItem& item) { return item.group == 100 && textOf(item) == contentsInFile; };
  const auto begin = std::ranges::find_if(inFile, isContents);
  if (begin == inFile.end()) return;
  const Items stored(begin + 1, std::ranges::find(begin + 1, inFile.end(), 100, &DxfItem::group));
  const std::vector<DxfItem> cells = withoutMarkers(now.items), old = withoutMarkers(before.items);
  std::vector<DxfItem> own = Restorer(isFromFile, true).restored(cells, old, stored);
  own.insert(own.begin(), *begin);
  replace(now, own, {});
}

void OriginalValues::restore(BufferedObject& now, const BufferedObject& before, std::span<const DxfItem> inFile,
                             const IsFromFile& isFromFile) {
  const bool hasSameData = std::ranges::equal(dataOf(now.items), dataOf(before.items), isSame);
  replace(now, Restorer(isFromFile, false).restored(ownItems(now.items), ownItems(before.items), ownItems(inFile)),
          dataOf(hasSameData ? inFile : now.items));
}

void OriginalValues::restoreIn(std::span<BufferedObject> objects, const DwgIndex& index, const FileForm& form) {
  UnchangedDwg& unchanged = *UnchangedDwg::in(form);
  const DwgFile& file = unchanged.file();
  const ChangedObjects changed = changedOnes(objects, unchanged);
  if (changed.empty()) return;
  const IsFromFile isFromFile = [&](uint64_t handle) { return index.isHeld(handle) && unchanged.isInFile(handle); };
  const std::unordered_set<uint64_t> references = referencesOf(changed, file);
  const auto isNeeded = [&](uint32_t entity) {
    const uint64_t handle = file.handleOf(entity);
    return changed.contains(handle) || references.contains(handle) || references.contains(file.ownerOf(entity));
  };
  DwgInput input(file, isNeeded), again(file, isNeeded);
  const ObjectsBefore before(input, form);
  const DxfText decoder(form.version, form.codePage);
  for (again.readAllValues(); again.next();) {
    const uint64_t handle = headOf(again.type(), again.items()).handle;
    const auto at = changed.find(handle);
    const BufferedObject* was = at == changed.end() ? nullptr : before.find(handle);
    if (!was || at->second->type != was->type) continue;
    BufferedObject& now = *at->second;
    const Items inFile = ownItems(again.items());
    if (hasSameValues(now, *was, inFile, index, isFromFile) && hasSameBody(handle, index)) unchanged.keepValues(handle);
    if (const auto movement = movementOf(now, *was, inFile, index, isFromFile))
      unchanged.movePicture(handle, *movement);
    if (now.type != again.type()) continue;
    keepTexts(again.items(), decoder, false);
    restore(now, *was, again.items(), isFromFile);
    const BufferedObject *cells = index.addition(handle, contents), *old = before.contentsOf(handle);
    if (cells && old) restoreCells(objects[size_t(cells - objects.data())], *old, inFile, isFromFile);
  }
}
