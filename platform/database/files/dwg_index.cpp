/*
 * Builds lookup tables over a drawing's objects once, in the constructor, so that writers can ask
 * for owners, neighbours, names and class numbers without searching the drawing. A first pass over
 * the objects collects the classes and the types with kept bits, then numberClasses assigns the
 * numbers, and only then can a second pass decide through rowOf which objects the file holds. The
 * tables keep pointers to the objects and views of their texts, so the objects must outlive the
 * index and stay unchanged. Lookups can run on several threads, as the one that changes shared
 * state, encoded, takes a lock.
 */
#include "database/files/dwg_index.h"

#include "database/files/dwg_class_table.h"
#include "database/files/dwg_definitions.h"
#include "database/files/file_filer.h"
#include "database/files/kept_bits.h"
#include "database/files/unchanged_dwg.h"

DwgIndex::DwgIndex(std::span<const BufferedObject> objects, const FileForm& form)
    : version_(form.version),
      unchanged_(UnchangedDwg::in(form)),
      knownClasses_(unchanged_ ? unchanged_->file().namesOfClasses() : DwgClassNames()),
      text_(OdDb::k2000, form.codePage),
      codePage_(numberOfCodePage(form.codePage)) {
  held_.reserve(objects.size());
  if (unchanged_) held_ = unchanged_->othersThanIn(objects);
  // CLASS objects must come before the proxies, because typeOf finds a proxy's class by its
  // position among those collected so far. A proxy in front of its class would be filed under its
  // own type.
  for (const BufferedObject& object : objects) {
    if (object.type == "CLASS") allClasses_.push_back(textOf(object.items.front()));
    if (!hasKeptBits(object, version_)) continue;
    keptTypes_.insert(typeOf(object));
    if (typeOfKept(object, version_) >= proxyEntity) proxyTypes_.insert(typeOf(object));
  }
  // Has to run between the two passes: it needs all kept types, and rowOf needs the numbers to
  // accept unsupported types.
  numberClasses();
  for (const BufferedObject& object : objects) {
    // Comes before the check of the handle, so a record without one still adds its body.
    if (object.type == "ACDSRECORD") addBody(object);
    const bool isSame = unchanged_ && unchanged_->has(object.handle);
    // Objects without a handle are left out. One that is unchanged from the original file counts
    // even if no row can write it.
    if (!object.handle || !(isSame || rowOf(object))) continue;
    held_.push_back(object.handle);
    if (object.isEntity()) {
      addEntity(object);
    } else if (object.type == "TABLE") {
      tableHandles_[object.lastClass] = object.handle;
    } else {
      tables_[object.type].push_back(&object);
    }
    addSpecial(object);
  }
  // isHeld does a binary search, so it can't be used before this line has run.
  std::ranges::stable_sort(held_);  // merges the few ascending runs, which is faster here
  if (since(OdDb::k2010)) findAdditions(objects);
}

// Classes listed in the original file keep their numbers.
void DwgIndex::numberClasses() {
  const std::span<const DwgFileClass> known =
      unchanged_ ? std::span<const DwgFileClass>(unchanged_->file().classes()) : std::span<const DwgFileClass>();
  // New classes follow those of the original file. With 3 known classes lastClass_ becomes
  // firstProxyClass + 2, and the first new one gets firstProxyClass + 3.
  lastClass_ += int(known.size());
  for (std::string_view type : allClasses_) {
    // True if a row of this version writes the type and the type has no fixed number, so that it
    // needs a class number.
    const auto isOfFile = [&](bool ofEntities) {
      return std::ranges::any_of(dwgClasses(ofEntities), [&](const DwgClass& row) {
        return row.type == type && row.isIn(version_, knownClasses_) && !dwgTypeNumber(type, row.number, version_);
      });
    };
    if (!isOfFile(true) && !isOfFile(false) && !keptTypes_.contains(type) && isDwgClass(type, version_, knownClasses_))
      continue;
    // The flag has to agree as well as the type, otherwise the class gets a new number at the end.
    // A match keeps its position: the third known class stays firstProxyClass + 2.
    const auto at = std::ranges::find_if(
        known, [&](const DwgFileClass& one) { return one.type == type && one.isListed == isListed(type); });
    classes_.emplace(type, at == known.end() ? ++lastClass_ : firstProxyClass + int(at - known.begin()));
  }
}

// Unsupported objects keep the classes of the programs that created them.
bool DwgIndex::isListed(std::string_view type) const {
  return !isDwgClass(type, version_, knownClasses_) && !keptTypes_.contains(type);
}

// Climbs from each such object through dictionaries and records to the first owner that is
// neither. If the content belongs to record R, R to dictionary D and D to table T, it is filed
// under T and TABLECONTENT.
void DwgIndex::findAdditions(std::span<const BufferedObject> objects) {
  const auto isAddition = [](const BufferedObject& object) {
    return object.type == "TABLECONTENT" || object.type == "CELLSTYLEMAP";
  };
  if (std::ranges::none_of(objects, isAddition)) return;
  std::unordered_map<uint64_t, const BufferedObject*> holders;
  for (const BufferedObject& object : objects) {
    if (object.type == "DICTIONARY" || object.type == "XRECORD") holders.emplace(object.handle, &object);
  }
  for (const BufferedObject& object : objects) {
    if (!isAddition(object)) continue;
    uint64_t owner = object.owner;
    constexpr int deepest = 4;
    // The limit ends the climb even if the owners form a circle.
    for (int i = 0; i < deepest && holders.contains(owner); ++i) owner = holders[owner]->owner;
    additions_.emplace(std::pair(owner, object.type), &object);
    // The direct owner is filed under the same object with its own type, so addition finds both.
    // Of several with one type, the first stays.
    if (const auto record = holders.find(object.owner); record != holders.end())
      additions_.emplace(std::pair(owner, record->second->type), record->second);
  }
}

const BufferedObject* DwgIndex::addition(uint64_t object, std::string_view type) const {
  const auto at = additions_.find({object, type});
  return at == additions_.end() ? nullptr : at->second;
}

// Tries three ways to write an object, in this order: its kept bits, a row for its type and class,
// and plain groups for an unsupported class that has a number. Null means that none of them fits.
const DwgClass* DwgIndex::rowOf(const BufferedObject& object) const {
  static constexpr DwgClass kept{"", "", 0, nullptr, writeKeptBits};
  const int type = hasKeptBits(object, version_) ? typeOfKept(object, version_) : -1;
  if ((type > 0 && type < proxyEntity) || (type >= 0 && classNumber(typeOf(object)))) return &kept;
  for (const DwgClass& row : dwgClasses(object.isEntity())) {
    const bool isSameClass = row.className.empty() || row.className == object.lastClass;
    if (row.type == object.type && isSameClass && row.isIn(version_, knownClasses_)) return &row;
  }
  static constexpr DwgClass list{"", "", 0, dwg::readGroups, dwg::writeGroups};
  return !isDwgClass(object.type, version_, knownClasses_) && classNumber(object.type) ? &list : nullptr;
}

void DwgIndex::addEntity(const BufferedObject& object) {
  Contents& contents = contents_[object.owner];
  if (object.type == "BLOCK") return void(contents.block = &object);
  if (object.type == "ENDBLK" || object.type == "SEQEND") return void(contents.end = object.handle);
  // The links are made before the handle is appended, while back() is still the predecessor. For
  // entities A, B and C of one owner, B gets previous A and next C, and the outer ends stay 0.
  if (!contents.entities.empty() && !since(OdDb::k2004)) {
    neighbours_[contents.entities.back()].next = object.handle;
    neighbours_[object.handle].previous = contents.entities.back();
  }
  contents.entities.push_back(object.handle);
  if (object.type == "VIEWPORT") contents.viewports.push_back(object.handle);
  if (object.block) contents_[object.block].references.push_back(object.handle);
}

void DwgIndex::addSpecial(const BufferedObject& object) {
  const auto isCalled = [&](std::wstring_view name) { return equalNoCase(fromUtf8(object.text(2)), name); };
  if (object.type == "BLOCK_RECORD") {
    if (isCalled(L"*Model_Space")) modelSpace = object.handle;
    if (isCalled(L"*Paper_Space")) paperSpace = object.handle;
  }
  // Names compare without case, and emplace keeps the first of two equal ones.
  if (object.lastClass.ends_with("TableRecord")) names_[object.type].emplace(fromUtf8(object.text(2)), object.handle);
  if (object.type == "VX") viewportRecords_.emplace(object.reference(338), object.handle);
  if (object.type == "ACDBDICTIONARYWDFLT") plotStyle = object.reference(340);
  if (object.type != "LTYPE") return;
  if (isCalled(L"ByLayer")) byLayer = object.handle;
  if (isCalled(L"ByBlock")) byBlock = object.handle;
  if (isCalled(L"Continuous")) continuous = object.handle;
}

bool DwgIndex::hasDataApart(uint64_t object) const {
  return hasBody(object) || (unchanged_ && isHeld(object) && unchanged_->file().hasOtherData(object));
}

void DwgIndex::addBody(const BufferedObject& record) {
  auto& [owner, body] = bodies_.emplace_back();
  for (const DxfItem& item : record.items) {
    if (item.group == 320) owner = uint64_t(item.integer);
    if (item.group == 310) body += textOf(item);
  }
  solids_.insert(owner);
}

std::string_view DwgIndex::typeOf(const BufferedObject& object) const {
  const DxfItem* place = object.type.starts_with("ACAD_PROXY_") ? object.find(91) : nullptr;
  // Without group 91 the index is -1, and a number below firstProxyClass is negative, too. As
  // size_t both become huge and fail the range check, which leaves the object's own type. The
  // number firstProxyClass + 2 means the third class.
  const auto number = size_t(place ? place->integer - firstProxyClass : -1);
  return number < allClasses_.size() ? allClasses_[number] : object.type;
}

int DwgIndex::classNumber(std::string_view type) const {
  const auto at = classes_.find(type);
  return at == classes_.end() ? 0 : at->second;
}

const DwgIndex::Contents& DwgIndex::contents(uint64_t handle) const {
  static const Contents none;
  const auto at = contents_.find(handle);
  return at == contents_.end() ? none : at->second;
}

DwgIndex::Neighbours DwgIndex::neighbours(uint64_t entity) const {
  const auto at = neighbours_.find(entity);
  return at == neighbours_.end() ? Neighbours() : at->second;
}

const std::vector<const BufferedObject*>& DwgIndex::records(std::string_view table) const {
  static const std::vector<const BufferedObject*> none;
  const auto at = tables_.find(table);
  return at == tables_.end() ? none : at->second;
}

uint64_t DwgIndex::table(std::string_view name) const {
  const auto at = tableHandles_.find(name);
  return at == tableHandles_.end() ? 0 : at->second;
}

static uint64_t valueOf(const auto& known, const auto& key) {
  const auto at = known.find(key);
  return at == known.end() ? 0 : at->second;
}
uint64_t DwgIndex::viewportRecord(uint64_t viewport) const { return valueOf(viewportRecords_, viewport); }
uint64_t DwgIndex::record(std::string_view table, std::string_view name) const {
  const auto at = names_.find(table);
  return at == names_.end() ? 0 : valueOf(at->second, fromUtf8(name));
}

static std::string inUtf16(std::string_view text) {
  std::string out;
  const auto unit = [&](unsigned value) {
    out += char(value);
    out += char(value >> 8);
  };
  for (wchar_t c : fromUtf8(text)) {
    // Characters from 0x10000 on become a surrogate pair. For 0x1F600 `above` is 0xF600, which
    // gives 0xD83D and 0xDE00, stored low byte first as 3D D8 00 DE. For smaller characters the
    // subtraction wraps around, but its result isn't used.
    const unsigned above = unsigned(c) - 0x10000;
    if (c < 0x10000) {
      if (c) unit(unsigned(c));
    } else {
      unit(0xD800 | above >> 10);
      unit(0xDC00 | (above & 0x3FF));
    }
  }
  return out;
}

std::string DwgIndex::encoded(std::string_view text) const {
  if (since(OdDb::k2007)) return inUtf16(text);
  // Plain ASCII needs no encoder and thus no lock. A null character fails this test and is dropped
  // below.
  if (std::ranges::all_of(text, [](char c) { return c > 0 && c < 127; })) return std::string(text);
  std::string out;
  const std::lock_guard lock(encoding_);
  for (wchar_t c : fromUtf8(text)) {
    // Only DXF files escape control characters. Null characters would end the text.
    const bool isPlain = c < L' ' || c == L'^';
    if (!isPlain) text_.encode({&c, 1}, out);
    if (isPlain && c) out += char(c);
  }
  return out;
}
