/*
 * Builds a drawing database from a stream of objects, each a type name with a list of numbered
 * groups. read() takes the stream section by section. advance() puts the current object into type_
 * and items_, which nearly every method reads, and hold() gives an object back when an end marker
 * is missing. Version, code page, names and handle seed must be settled before the first table or
 * entity, because they decide how text, references and new handles are treated. What can't be
 * resolved while reading is collected in members and settled in a fixed order at the end of
 * read(). Damage and loss end up in problem(), usually beside a successful result.
 */
#include "database/files/drawing_reader.h"

#include <charconv>
#include <deque>

#include "core/cancellation.h"
#include "core/code_page.h"
#include "core/memory_budget.h"
#include "core/path.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/files/drawing_files.h"
#include "database/files/dxf_classes.h"
#include "database/files/dxf_header.h"
#include "database/files/foreign_groups.h"
#include "database/files/groups_in_data.h"
#include "database/files/original_file.h"
#include "database/files/read_ahead.h"
#include "database/files/repair_structure.h"
#include "database/files/setting_text.h"
#include "database/follow_up.h"
#include "database/group.h"
#include "database/insertion_units.h"
#include "database/named_tables.h"
#include "database/object_access.h"
#include "database/proxy.h"
#include "database/slot.h"
#include "database/styles/dimension_style.h"
#include "database/styles/layer_states.h"
#include "database/styles/old_dimension_values.h"
#include "database/styles/text_style.h"
#include "database/styles/view_records.h"
#include "database/summary_info.h"
#include "database/symbol_names.h"
#include "database/unrecorded.h"
#include "geometry/tolerances.h"

namespace {

// The view points into the memory of the item, so it lasts no longer than that. Items of another
// kind give an empty view, which lets callers compare the result without checking the kind first.
std::string_view textOf(const DxfItem& item) {
  return item.kind == DxfItem::kText ? std::string_view(item.text, item.length) : std::string_view();
}

// Finds the first item with this group; repeated groups need a loop of their own. The pointer
// leads into `items`, so it becomes invalid when a vector behind the span grows.
const DxfItem* itemOf(std::span<const DxfItem> items, int group) {
  auto at = std::find_if(items.begin(), items.end(), [&](const DxfItem& item) { return item.group == group; });
  return at == items.end() ? nullptr : &*at;
}

std::string_view textIn(std::span<const DxfItem> items, int group) {
  const DxfItem* item = itemOf(items, group);
  return item ? textOf(*item) : std::string_view();
}

// Returns 0 for a missing group as well as for one that isn't an integer, which suits flags such
// as group 70. Where absence matters, use itemOf().
int64_t integerOf(std::span<const DxfItem> items, int group) {
  const DxfItem* item = itemOf(items, group);
  return item && item->kind == DxfItem::kInteger ? item->integer : 0;
}

// Reserved names that are case-insensitive.
bool isNameOfSystem(const OdString& name) {
  return symbol::isLayoutBlockName(name) || symbol::isByLayerName(name) || symbol::isByBlockName(name) ||
         symbol::isContinuousName(name);
}

// Called between objects. The caller discards the incomplete drawing.
void letEscEnd() {
  // An exception leaves the nested loops for sections, tables and blocks at once, without each
  // having to pass on a result.
  if (isCancelledByUser()) throw std::runtime_error(utf8(Text{0, L"it was cancelled"}));
}

// Serves for a single read() of one drawing, as the collected state is never reset. The database
// and the input are held by reference and must outlive the reader.
class DrawingReader {
 public:
  // The version and code page aren't known yet. Wherever form_ changes later, setForm() follows
  // before more text is decoded.
  DrawingReader(OdDbDatabase& database, GroupInput& input) : database_(database), in_(input), filer_(database) {
    form_.format = input.format();
    filer_.setForm(form_);
  }
  OdResult read();
  const OdString& problem() const { return problem_; }
  // Version to save the drawing in. A file without one is read as the oldest version but saved in the newest.
  OdDb::DwgVersion version() const { return namesVersion_ ? form_.version : OdDb::k2018; }
  const OdString& codePage() const { return form_.codePage; }

 private:
  using Object = std::unique_ptr<OdDbObject>;
  // `handle` is the one written in the file and may be null or already in use, so pass it through
  // freeHandle() before giving it to an object. `owner` is already resolved to an id.
  struct Head {
    OdDbHandle handle;
    OdDbObjectId owner;
  };

  // Returns false at the end of the input. type_ then keeps its old value and only items_ is
  // emptied, so loops must test the result and not just the type. A held object is fetched from
  // the input again, which drops any replacement that readObject() made for items_.
  bool advance() {
    letEscEnd();
    if (!std::exchange(held_, false) && !in_.next()) {
      items_ = {};
      return false;
    }
    type_ = in_.type();
    items_ = in_.items();
    wanted_.add(memoryFor(items_));
    return true;
  }
  void hold() { held_ = true; }  // makes advance() return the current object again
  bool isAt(std::string_view type) const { return type_ == type; }
  // Calls `take` for each object of the section.
  template <class Take>
  void forEachUntil(std::string_view end, Take&& take) {
    // `take` may advance by itself, as table() and beginBlock() do. The condition is that it stops
    // at its own end marker or holds the object it couldn't use. If ENDSEC is missing and the next
    // object is SECTION, that one is held, and the loop in read() receives it as a normal section
    // start.
    while (advance() && !isAt(end)) {
      if (isAt("SECTION") || isAt("EOF")) return hold();  // the end marker is missing
      take();
    }
  }
  void section(std::string_view name);
  void stray();

  void header();
  void findCodePage(OdString named);
  void findNames();
  void classRecord();
  void table();
  void record(NameOf what, OdDbSymbolTable& table);
  void beginBlock();
  void keepEdgeData(OdDbObjectId block, OdResBufList ForeignGroups::*edge);
  void entities();
  void takeMade(OdDbObjectId block);
  void noteApplications(const OdResBufList& data);
  void setXData(OdDbObject& object, OdResBufList data);
  void entity(OdDbObjectId block);
  void addMissingLayout();
  void object();
  void thumbnail();
  void originalFile();
  void applyHeader();
  void findNamesInHandles();
  void findHeaderStyles();
  void findDimensionUnits();
  void findDimensionColors();
  bool applySetting(const OdString& name, const OdString& text);
  void setExactColor(const OdString& name, const OdString& exact);
  void applySettings();
  void findPlotStyle();
  void findUndefined();
  void leaveOut(OdString what) { leftOut_.push_back(std::move(what)); }
  void reportProblem();

  Head head() const;
  std::vector<DxfItem> ownItems(std::span<DxfItem> items);  // the object's groups without data of other programs
  OdString nameIn(std::span<DxfItem> record);
  Object readObject(bool isEntity);
  void addBody();
  void addNewerGroups(bool isEntity);
  Object make(bool isEntity);
  Object proxy(bool isEntity);
  Object readObjectWithParts(OdDbObjectId id);
  void findHeights(std::vector<DxfItem>& items);
  OdDbHandle freeHandle(OdDbHandle wanted) const { return filer_.freeHandle(wanted); }
  OdDbObjectId spaceOf(const Head& head);
  OdDbObjectId layoutBlock(const wchar_t* name);

  OdDbDatabase& database_;
  GroupInput& in_;
  FileForm form_;
  FileReader filer_;
  MemoryBudget wanted_{memoryToShow};
  OdString problem_;
  std::string_view type_;  // the current object
  std::span<DxfItem> items_;
  // The first three keep section() from repeating its preparations. namesVersion_ decides which
  // version the drawing is saved in, see version().
  bool hasSeed_ = false, hasCodePage_ = false, hasNames_ = false, namesVersion_ = false;
  bool held_ = false;            // the last object read hasn't been processed yet
  uint64_t firstNewHandle_ = 0;  // objects without a handle in the file get this one or a greater one

  std::vector<std::pair<OdString, OdResBuf>> header_;
  struct Arrow {  // arrowhead of a dimension style, resolved later, since old files define the blocks afterwards
    OdDbObjectId style;
    int group;
    OdString name;
  };
  std::vector<Arrow> arrows_;
  // Dimension styles whose extended data contained all values that the file version lacks.
  std::set<OdDbObjectId> wholeStyles_;
  std::vector<std::pair<OdString, OdString>> settings_{};  // the same for drawing settings
  std::set<OdString> applications_;                        // applications used in extended data
  std::map<OdString, ClassRecord, LessNoCase> classes_;
  std::vector<OdString> classOrder_;  // proxies refer to their class by index
  ClassFinder classFinder_;
  ForeignGroupFinder foreign_;
  UsualGroups usual_;
  std::optional<ReadAhead> ahead_;                                    // only while blocks and entities are being read
  std::optional<std::map<OdDbHandle, std::vector<uint8_t>>> bodies_;  // solid modelling data, by owner
  // Storage that items_ refers to after groups were added or markers removed. These are members
  // because record() still reads items_ after readObject() has returned. The contents last until
  // the next object that needs them.
  std::vector<DxfItem> itemsWithMore_, itemsWithoutMarkers_;
  Opened<OdDbBlockTableRecord> block_;        // the block that entities are added to
  std::set<OdDbObjectId> sheets_;             // layouts whose first viewport was read
  std::unordered_set<OdDbObjectId> defined_;  // table records and blocks that the file defines
  bool hasModel_ = false;                     // the file contains a model space block
  OriginalFile original_;                     // the file that a recovered drawing was read from
  std::vector<uint64_t> changedSince_;        // handles of objects that were changed before the recovery
  // Objects outside the tables and blocks, with the owner named in the file and an estimated size.
  // They are placed under the root dictionary until findOwners() deals with them.
  UnownedObjects unowned_;
  // Becomes false with the first object that was read in some form, even as a proxy.
  bool isEmpty_ = true;
  int lost_ = 0;  // number of objects that can't be preserved in any form
  std::vector<OdString> leftOut_;
};

// Fails only if the input is damaged and not a single object could be read. Other losses give eOk
// together with a text in problem_. Cancelling leaves through an exception instead.
OdResult DrawingReader::read() {
  const Unrecorded reading(&database_);
  // Stays in force until reads.end() near the end of this method, just before
  // makeVisibleNamesUnique().
  ScopedValue reads(keepsExactNames, true);
  while (advance() && !isAt("EOF")) {
    const DxfItem* name = isAt("SECTION") ? itemOf(items_, 2) : nullptr;
    if (name)
      section(textOf(*name));
    else
      stray();
  }
  // An undamaged input without objects isn't an error: it goes on and gets the missing containers
  // and contents like any other drawing.
  if (isEmpty_ && in_.isBroken()) {
    problem_ = formatText(Text{0, L"the file cannot be read beyond %s"}, in_.damagedPlaces().front());
    return eInvalidInput;
  }
  // The block that received the last entity is still open for writing. The steps below open blocks
  // themselves.
  block_.close();
  const bool hasOriginal = !original_.contents.empty() && !in_.isBroken();
  if (hasOriginal) knownFile(database_).original = std::make_shared<OriginalFile>(std::move(original_));
  // An optional, so that the guard can be ended and begun again within one method. It covers the
  // adding of containers, the adding of contents, and the stretch from the layer states to the
  // groups. The corrections between them run without it.
  std::optional<FollowsFromFile> follows(std::in_place, database_);
  database_.addMissingContainers();
  follows.reset();
  // In these two cases every handle counts as one from the file. Otherwise firstNewHandle_ is the
  // border: if the seed was 500, an object that the file left without a handle got 500 or more,
  // while 499 was written in the file.
  const bool areAllNumbered = form_.isDwg() || hasOriginal;
  if (areAllNumbered || !form_.isNative())
    database_.state().log.markAsInFile(areAllNumbered ? UINT64_MAX : firstNewHandle_, changedSince_);
  // Owners can only be looked up when all objects are present, since an object may precede its
  // owner in the file.
  findOwners(database_, unowned_, leftOut_);
  findLayouts(database_, leftOut_);
  for (const Arrow& arrow : arrows_) {
    auto style = open<OdDbDimStyleTableRecord>(arrow.style, OdDb::kForWrite);
    if (arrow.group == 5) style->setDimblk(arrow.name);
    if (arrow.group == 6) style->setDimblk1(arrow.name);
    if (arrow.group == 7) style->setDimblk2(arrow.name);
  }
  // These three steps correct the values of dimension styles. They have to be finished before
  // addMissingContents(), which may rely on the styles and after which a changed style affects
  // dimensions.
  findNamesInHandles();
  findHeaderStyles();
  findDimensionUnits();
  follows.emplace(database_);
  database_.addMissingContents();  // from here on, changes of dimension styles update dimensions
  follows.reset();
  removeStoredContents(database_);
  breakRings(database_, leftOut_);
  findUndefined();
  // Extended data may name applications that the file doesn't register. They are added after
  // reading, so that records in the file's own table come first.
  for (const OdString& name : applications_) registerApplication(&database_, name);
  follows.emplace(database_);
  database_.getLayerStateManager()->findNamedLayers();
  // The order matters. Header variables refer to layers and styles by name, so the tables must be
  // complete. The stored settings come second, because setExactColor() compares them with what the
  // header has set. findPlotStyle() is last, as it compares the header with the setting applied
  // before it.
  applyHeader();
  applySettings();
  findPlotStyle();
  for (const auto& [name, id] : database_.getGroupDictionary()->entries()) {
    if (auto group = open<OdDbGroup>(id)) group->watchMembers();
  }
  follows.reset();
  bindDirectlyUsedParts(database_);
  reads.end();
  makeVisibleNamesUnique(database_);
  exchangeFollowers(database_, {});  // dependent objects were saved up to date
  reportProblem();
  return eOk;
}

// Joins everything that was left out with semicolons. Only some damaged places are listed by name:
// with 12 damages and 3 listed places, the text ends with "and 9 more places".
void DrawingReader::reportProblem() {
  if (lost_) leaveOut(formatText(Text{0, L"%d unreadable objects"}, lost_));
  if (in_.isBroken()) {
    OdString places;
    for (const OdString& place : in_.damagedPlaces()) places += (places.empty() ? L"" : L", ") + place;
    const int more = in_.damages() - int(in_.damagedPlaces().size());
    if (more) places += formatText(Text{0, L" and %d more places"}, more);
    leaveOut(OdString(Text{0, L"damaged data at "}) + places);
  }
  for (const OdString& what : leftOut_) problem_ += (problem_.empty() ? L"" : L"; ") + what;
}

// Handles objects outside any section, whose beginning was lost.
void DrawingReader::stray() {
  // Without their beginning these markers carry nothing to read.
  if (isAt("SECTION") || isAt("ENDSEC") || isAt("ENDTAB") || isAt("ENDBLK")) return;
  if (isAt("CLASS")) return classRecord();
  if (isAt("TABLE")) return table();
  if (isAt("BLOCK")) return beginBlock();
  for (const NamedTable& table : namedTables()) {
    if (!isAt(table.name)) continue;  // table records have the same type name as their table
    if (auto opened = open<OdDbSymbolTable>((database_.*table.id)(), OdDb::kForWrite)) record(table.what, *opened);
    return;
  }
  // Outside a section only the groups themselves tell entities from other objects. The first
  // subclass marker of an entity is AcDbEntity. The oldest files have no markers, so everything
  // that reaches this point is tried as an entity there.
  const DxfItem* marker = itemOf(items_, 100);
  const bool isEntity = form_.isOldest() || (marker && textOf(*marker) == "AcDbEntity");
  if (isEntity)
    entity({});
  else
    object();
}

// The steps between the header and the dispatch run once, after the header or before the first
// other section if there is no header. Their order is fixed: names can be decoded only with a
// known code page, and the seed must be set before an object gets a new handle.
void DrawingReader::section(std::string_view name) {
  if (name == "ORIGINAL" && form_.isNative()) return forEachUntil("ENDSEC", [&] { originalFile(); });
  if (name == "HEADER") {
    // The variables have no type of their own, so the input delivers them as groups of the SECTION
    // object, which is still the current one. After this call the loop merely looks for the end
    // marker.
    header();
    forEachUntil("ENDSEC", [] {});
    if (isAt("ENDSEC") && itemOf(items_, 9)) header();  // the section ended before the last variables
  }
  if (!hasCodePage_) {
    findCodePage({});
    filer_.setForm(form_);
  }
  if (!std::exchange(hasNames_, true) && !form_.isNative()) findNames();
  // Objects that get a new handle while reading must not take one that occurs later in the file.
  if (!std::exchange(hasSeed_, true)) database_.setHandseed(in_.handleSeed());
  // Taken once, directly after the seed is certain. read() later uses it to tell handles of the
  // file from new ones.
  if (!firstNewHandle_) firstNewHandle_ = uint64_t(database_.handseed());
  if (name == "THUMBNAILIMAGE") thumbnail();
  if (name == "CLASSES") return forEachUntil("ENDSEC", [&] { classRecord(); });
  if (name == "TABLES") {
    return forEachUntil("ENDSEC", [&] {
      if (isAt("TABLE")) table();
    });
  }
  if (name == "BLOCKS" || name == "ENTITIES") {
    // Blocks and entities refer to layers, linetypes and styles, so tables that the file lacks
    // must exist before the first of them is read. The guard ends with these braces.
    const FollowsFromFile follows(database_);
    addMissingTables(database_);
  }
  if (name == "BLOCKS") {
    ahead_.emplace(in_, filer_, usual_);
    return forEachUntil("ENDSEC", [&] {
      if (isAt("BLOCK")) beginBlock();
    });
  }
  if (name == "ENTITIES") {
    // If there was a BLOCKS section, its ReadAhead goes on to serve the entities. It is dropped
    // after them, as objects of the other sections don't use it.
    if (!ahead_) ahead_.emplace(in_, filer_, usual_);
    entities();
    return ahead_.reset();
  }
  if (name == "OBJECTS") return forEachUntil("ENDSEC", [&] { object(); });
  // Skips the rest of the thumbnail section and of unknown ones. HEADER is excluded because its
  // end marker was consumed above; a second search would swallow the following section.
  if (name != "HEADER") forEachUntil("ENDSEC", [] {});
}

// ---- Header, classes, thumbnail ----

void DrawingReader::header() {
  // The value of a variable is the item after its name. The bound i + 1 makes a name at the very
  // end count as absent.
  const auto valueOf = [&](std::string_view name) -> const DxfItem* {
    for (size_t i = 0; i + 1 < items_.size(); ++i) {
      if (items_[i].group == 9 && textOf(items_[i]) == name) return &items_[i + 1];
    }
    return nullptr;
  };
  // First the variables that determine how to decode the others.
  const DxfItem* version = valueOf("$ACADVER");
  if (version) {
    form_.version = versionOfMark(textOf(*version));
    namesVersion_ = true;
  }
  // header_ is empty only as long as no variable has been stored. section() may call this method
  // again for variables after the end marker, and that call must not set the version back to R12.
  if (!version && header_.empty()) form_.version = OdDb::kR12;
  const DxfItem* page = valueOf("$DWGCODEPAGE");
  if (page || !hasCodePage_) findCodePage(page ? fromUtf8(textOf(*page)) : OdString());
  filer_.setForm(form_);

  // Names (group 9) and values alternate. The name is cleared after its value was stored, so
  // further groups before the next name are ignored. substr(1) removes the dollar sign, so
  // "$TEXTSIZE" is looked up as "TEXTSIZE".
  filer_.take(items_);
  OdString name;
  while (int group = filer_.nextItemOfAnyClass()) {
    if (group == 9) {
      name = filer_.rdString();
    } else if (name == L"$HANDSEED") {
      const OdDbHandle seed = filer_.rdHandle();
      // A seed of 0 or 1, or one above the greatest handle, is rejected. hasSeed_ then stays false
      // and section() asks the input for a seed instead.
      hasSeed_ = uint64_t(seed) > 1 && uint64_t(seed) <= greatestHandle;
      if (hasSeed_) database_.setHandseed(seed);
    } else if (!name.empty()) {
      header_.emplace_back(variableOfHeader(name.substr(1)), filer_.rdResBuf());
      // The general value is replaced for points, reals and angles, so that angles get the
      // conversion of rdAngle() instead of being taken as plain numbers.
      OdResBuf::Value& value = header_.back().second.value;
      if (group == 10) value = filer_.rdPoint3d();
      if (group == 40) value = filer_.rdDouble();
      if (group == 50) value = filer_.rdAngle();
      // These determine the sizes of default styles and texts, which may be created before the header is applied.
      for (const wchar_t* size : {L"MEASUREMENT", L"TEXTSIZE"})
        if (header_.back().first == size) database_.setHeaderVar(size, header_.back().second);
      name.clear();
    }
  }
}

// Tries in this order: the name from the header, the name at the start of the remark, the code
// page of the user's language if the text fits it, and ANSI_1252. `isSure` means that the remark,
// decoded with the named page, gives the expected text; the page is then kept without a test for
// UTF-8. Native files leave form_.codePage alone.
void DrawingReader::findCodePage(OdString named) {
  hasCodePage_ = true;
  const bool isNamed = isCodePage(named);
  const std::string_view remark = in_.lastRemark();
  const OdString written = fromUtf8(remark.substr(0, remark.find(' ')));  // in files written by this program
  if (!isNamed) named = isCodePage(written) ? written : OdString();
  const bool isSure = !named.empty() && CodePage(named).decode(remark) == remarkOn(named);
  if (form_.isNative()) return;
  const OdString usual = codePageOfLanguage();
  form_.codePage = !named.empty() ? named : in_.isIn(usual) ? usual : OdString(L"ANSI_1252");
  // Many programs write UTF-8 in any version. Text in a double-byte code page may be valid UTF-8 by chance, so
  // three-byte characters are required there.
  const bool isPlain = equalNoCase(form_.codePage.substr(0, 8), L"ANSI_125");
  // Only versions before 2007 depend on a code page. For "ANSI_1251" the first eight characters
  // match, so two-byte UTF-8 characters suffice as evidence. "ANSI_932" doesn't match and needs
  // three-byte ones, and it is only questioned at all if the file didn't name it.
  if (form_.version < OdDb::k2007 && !isSure && (named.empty() || isPlain) && in_.isUtf8(isPlain ? 2 : 3))
    form_.codePage = L"UTF-8";
  else if (!isNamed) {
    database_.setHeaderVar(L"DWGCODEPAGE", {RTSTR, form_.codePage});
    // A guessed page is recorded as missing only if it can affect the text. Plain ASCII reads the
    // same either way.
    knownFile(database_).lacksCodePage = !in_.isAscii() && !in_.isUtf8(2);
  }
}

// Collects the names that the file defines, since old files contain block references before the blocks.
void DrawingReader::findNames() {
  // Goes through the input a second time with a reader of its own, so the position of in_ doesn't
  // change. It stops before BLOCKS if a table has already listed the blocks, and before ENTITIES
  // once layers are known. Files without a block table are therefore scanned through their BLOCK
  // objects.
  std::map<NameOf, std::vector<OdString>> names;
  for (const auto all = in_.another(); all && all->next();) {
    const std::string_view type = all->type(), name = textIn(all->items(), 2);
    if (type == "SECTION" && ((name == "BLOCKS" && names.contains(NameOf::kBlock)) ||
                              (name == "ENTITIES" && names.contains(NameOf::kLayer))))
      break;
    for (const NamedTable& table : namedTables())
      if (table.what != NameOf::kRegApp && (type == table.name || (type == "BLOCK" && table.what == NameOf::kBlock)))
        names[table.what].push_back(nameIn(all->items()));
  }
  for (auto& [what, all] : names) {
    std::erase_if(all, isNameOfSystem);
    filer_.define(what, all);
  }
  // The header was read before the names were known. Its references now go through the same
  // nameOf() as those in objects, so that both arrive at the same spelling.
  for (auto& [variable, value] : header_)
    for (const auto& [name, what] : {std::pair(L"CLAYER", NameOf::kLayer),
                                     {L"CELTYPE", NameOf::kLinetype},
                                     {L"TEXTSTYLE", NameOf::kTextStyle},
                                     {L"DIMTXSTY", NameOf::kTextStyle},
                                     {L"DIMSTYLE", NameOf::kDimStyle}})
      if (variable == name && !form_.isDwg()) value.value = filer_.nameOf(what, value.text());
}

void DrawingReader::classRecord() {
  if (!isAt("CLASS")) return;
  OdString dxfName;
  ClassRecord record;
  filer_.take(items_);
  while (int group = filer_.nextItem()) {
    if (group == 1) dxfName = filer_.rdString();
    if (group == 2) record.className = filer_.rdString();
    if (group == 3) record.application = filer_.rdString();
    if (group == 90) record.flags = filer_.rdInt32();
  }
  // If a type is declared twice, the last record counts. classOrder_ still gets both entries,
  // since proxies count positions and a skipped duplicate would shift all later ones.
  classes_[dxfName] = record;
  classOrder_.push_back(dxfName);
}

void DrawingReader::thumbnail() {
  std::vector<uint8_t> bitmap;
  filer_.take(items_);
  while (int group = filer_.nextItem()) {
    if (group == 310) bitmap = filer_.rdBytes();
  }
  if (!bitmap.empty()) database_.setThumbnailBitmap(std::move(bitmap));
}

// The contents are spread over several PAGE objects and joined in the order of the input. The type
// of the current object decides what its items mean.
void DrawingReader::originalFile() {
  for (const DxfItem& item : items_) {
    if (isAt("KIND")) original_.mark = textOf(item);
    if (isAt("CLASSES")) original_.classes.emplace(textOf(item));
    if (isAt("PAGE") && item.kind == DxfItem::kBytes) original_.contents.append(item.text, item.length);
    if (isAt("CHANGED") && item.kind == DxfItem::kHandle) changedSince_.push_back(uint64_t(item.integer));
  }
}

// ---- Objects of any kind ----

DrawingReader::Head DrawingReader::head() const {
  const ObjectHead found = headOf(type_, items_);
  return {found.handle, filer_.idOf(found.owner)};
}

// Removes what follows a marker that doesn't begin with "AcDb", up to the next one that does, and
// the lists of other programs. With the groups 100 AcDbSymbolTableRecord, 2 WALL, 100 OtherRecord,
// 2 X, only WALL remains as a name. Extended data is kept wherever it stands. The copied items
// still point to the text of the input.
std::vector<DxfItem> DrawingReader::ownItems(std::span<DxfItem> items) {
  std::vector<ForeignList> lists;
  std::vector<DxfItem> own;
  bool isOurs = true;  // also before the first marker
  for (const DxfItem& item : foreign_.withoutLists(items, false, filer_, lists)) {
    if (item.group == 100) isOurs = equalNoCase(fromUtf8(textOf(item).substr(0, 4)), L"AcDb");
    if (isOurs || item.group >= 1000) own.push_back(item);
  }
  return own;
}

OdString DrawingReader::nameIn(std::span<DxfItem> record) {
  const std::vector<DxfItem> own = ownItems(record);
  // Subclass markers may be misspelt.
  return filer_.decoded(textIn(itemOf(own, 2) ? std::span<const DxfItem>(own) : record, 2));
}

DrawingReader::Object DrawingReader::make(bool isEntity) {
  static const OdRxClass* const entity = OdRxClass::find(L"AcDbEntity");
  const OdRxClass* type = classFinder_.find(type_, items_);
  // Returns null for an unknown type, for an entity where another object is expected or the
  // reverse, and for stored proxies. readObject() then turns to proxy().
  if (!type || (entity && type->isDerivedFrom(entity)) != isEntity || isProxyType(type->dxfName())) return nullptr;
  std::unique_ptr<OdRxObject> made = type->create();
  Object object = castOwned<OdDbObject>(made);
  // Such a class can stand for several types, so the object must remember which one the file
  // named.
  if (auto* family = ProxyHolder::isHolder(*type) ? dynamic_cast<ProxyHolder*>(object.get()) : nullptr)
    family->proxyContent().dxfName = fromUtf8(type_);
  return object;
}

DrawingReader::Object DrawingReader::proxy(bool isEntity) {
  const OdRxClass* type = OdRxClass::find(isEntity ? L"AcDbProxyEntity" : L"AcDbProxyObject");
  std::unique_ptr<OdRxObject> made = type ? type->create() : nullptr;
  Object object = castOwned<OdDbObject>(made);
  if (auto* holder = dynamic_cast<ProxyHolder*>(object.get())) {
    ProxyContent& content = holder->proxyContent();
    content.dxfName = fromUtf8(type_);
    // Group 91 counts classes from firstProxyClass in the order of their CLASS records. A value of
    // firstProxyClass + 2 therefore means classOrder_[2], the third record. A number outside the
    // list leaves standsFor unset, and the object's own type name is used.
    const int64_t place = isProxyType(content.dxfName) ? integerOf(items_, 91) - firstProxyClass : -1;
    if (place >= 0 && size_t(place) < classOrder_.size()) content.standsFor = classOrder_[size_t(place)];
    // An undeclared class gets a default record here through operator[], so the proxy can be built
    // without a declaration.
    const ClassRecord& record = classes_[content.standsFor.empty() ? content.dxfName : content.standsFor];
    wanted_.add((type_.size() + record.className.size() + record.application.size()) * sizeof(wchar_t));
    content.className = record.className;
    content.application = record.application;
    content.flags = record.flags;
  }
  return object;
}

// Since 2013 DXF files store solid modelling data in a section after all objects. Adds it to its owner as groups 310.
void DrawingReader::addBody() {
  const auto place = std::find_if(items_.begin(), items_.end(), [](const DxfItem& item) {
    return item.group == 100 && textOf(item) == "AcDbModelerGeometry";
  });
  if (place == items_.end()) return;
  // Read once, when the first entity with such geometry appears. The map is created even if the
  // section is missing, so the search isn't repeated for each entity.
  if (!bodies_) {
    bodies_.emplace();
    const std::unique_ptr<GroupInput> section = in_.section("ACDSDATA");
    FileReader filer(database_);
    while (section && section->next() && section->type() != "ENDSEC") {
      OdDbHandle owner;
      filer.take(section->items());
      while (int group = filer.nextItem()) {
        // The owner has to precede the data within an object, because the bytes are filed under
        // the handle read last.
        if (group == 320) owner = filer.rdHandle();
        if (group == 310) (*bodies_)[owner] = filer.rdBytes();
      }
    }
  }
  const auto body = bodies_->find(head().handle);
  if (body == bodies_->end()) return;
  DxfItem item;
  item.group = 310;
  item.kind = DxfItem::kBytes;
  // Only refers to the bytes, so bodies_ must stay unchanged as long as the item is in use.
  item.text = reinterpret_cast<const char*>(body->second.data());
  item.length = uint32_t(body->second.size());
  itemsWithMore_.assign(items_.begin(), items_.end());
  itemsWithMore_.insert(itemsWithMore_.begin() + (place - items_.begin()) + 1, item);
  items_ = itemsWithMore_;
}

// Restores groups that the file version lacks and that this program has stored as extended data. They belong to the
// last class of the object, except for the colour of an entity.
void DrawingReader::addNewerGroups(bool isEntity) {
  const auto isExtended = [](const DxfItem& item) { return item.group >= 1000; };
  // The stored part begins with the name, followed by an opening brace, pairs of group number and
  // value, and a closing brace. Hence the loop below starts at begin + 2 and moves in steps of
  // two. Without the closing brace nothing is restored.
  auto begin = std::ranges::find_if(
      items_, [](const DxfItem& item) { return item.group == 1000 && fromUtf8(textOf(item)) == newerValues; });
  const auto end =
      std::find_if(begin, items_.end(), [](const DxfItem& item) { return item.group == 1002 && textOf(item) == "}"; });
  if (end == items_.end()) return;
  const auto data = std::ranges::find_if(items_, isExtended);
  const auto isMarker = [](const DxfItem& item) { return item.group == 100; };
  // For an entity this finds the second marker, which is the end of its first class, where the
  // colour belongs. Without a second marker it is the start of the extended data. All other
  // restored groups are placed directly before the extended data.
  auto endOfFirst = isEntity ? std::find_if(items_.begin(), data, isMarker) : data;
  if (endOfFirst != data) endOfFirst = std::find_if(endOfFirst + 1, data, isMarker);
  ptrdiff_t colorAt = endOfFirst - items_.begin();
  itemsWithMore_.assign(items_.begin(), data);
  bool isSameColor = true;  // false if another program has changed the colour: it only updates the index
  for (auto at = begin + 2; at + 1 < end; at += 2) {
    const int group = at->kind == DxfItem::kInteger ? int(at->integer) : 0;
    if (group == 420) {
      // Splits the number into its bytes: 16711680 is FF0000 in hexadecimal, so red is 255 and the
      // others are 0. If group 62 now holds 5, which isn't the index nearest to red, the user has
      // chosen another colour since, and both 420 and 430 are dropped. This works for 430 only
      // because 420 comes before it in the list.
      const auto rgb = uint32_t(at[1].integer);
      const OdCmEntityColor exact(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
      const DxfItem* now = itemOf(items_, group);
      isSameColor = now ? uint32_t(now->integer) == rgb : exact.colorIndex() == std::abs(integerOf(items_, 62));
    }
    const bool isColor = group == 420 || group == 430;
    if (group <= 0 || group >= 1000 || (isColor && !isSameColor)) continue;
    // colorAt advances with each insertion, so several colour groups keep their order. The stored
    // item is inserted as it is and then gets its real group number.
    const auto place = isEntity && isColor ? itemsWithMore_.begin() + colorAt++ : itemsWithMore_.end();
    itemsWithMore_.insert(place, at[1])->group = group;
  }
  if (begin[-1].group == 1001) --begin;  // removes the application's name as well if it has no other data
  itemsWithMore_.insert(itemsWithMore_.end(), data, begin);
  itemsWithMore_.insert(itemsWithMore_.end(), end + 1, items_.end());
  items_ = itemsWithMore_;
}

// Some programs omit or misspell subclass markers. Then the object is read without markers, as in the oldest files. If
// its class can't read it, it is preserved as a proxy.
DrawingReader::Object DrawingReader::readObject(bool isEntity) {
  // Both calls may replace items_, so they come before `all` is taken and the lists of other
  // programs are split off. The result is null only if even a proxy can't hold the object.
  // Afterwards items_ refers to the groups that were really used, which record() relies on.
  if (isEntity && !form_.isNative() && form_.version >= OdDb::k2013) addBody();
  if (!isEntity || form_.isDwg()) addNewerGroups(isEntity);
  const std::span<DxfItem> all = items_;
  std::vector<ForeignList> lists;
  items_ = foreign_.withoutLists(all, isAt("XRECORD"), filer_, lists);
  Object object = make(isEntity);
  if (isEntity && object) completePoints(items_);
  filer_.take(items_);
  OdResult result = object ? object->dxfInFields(filer_) : eNotThatKindOfClass;
  // False for the fallback class of unknown types.
  const bool isOfItsClass = object && utf8(object->isA()->dxfName()) == type_;
  // Only an error in the sequence of groups is worth a second attempt. The object is made anew,
  // since the first attempt may have filled it in part, and the marks for read groups are reset.
  if (result == eBadDxfSequence && !form_.isNative() && isOfItsClass) {
    std::vector<DxfItem> unmarked;
    std::ranges::copy_if(items_, std::back_inserter(unmarked), [](const DxfItem& item) { return item.group != 100; });
    for (DxfItem& item : unmarked) item.wasRead = item.isJoined;
    object = make(isEntity);
    filer_.take(unmarked);
    result = object->dxfInFields(filer_);
    if (!result) {
      // Moving the vector leaves its elements where they are, so the filer can continue with the
      // extended data of the same items below.
      itemsWithoutMarkers_ = std::move(unmarked);
      items_ = itemsWithoutMarkers_;
    }
    // The places were counted with the markers present and no longer fit the shortened list.
    for (ForeignList& list : lists) list.place = 0;
  }
  if (result) {
    object = proxy(isEntity);
    lists.clear();
    items_ = foreign_.withoutLists(all, true, filer_, lists);
    // The proxy preserves everything, including groups that the class has read.
    for (DxfItem& item : items_) item.wasRead = item.isJoined;
    filer_.take(items_);
    if (!object || object->dxfInFields(filer_) != eOk) {
      // Callers get null and need not report anything, as the count appears in the final message.
      ++lost_;
      return nullptr;
    }
  }
  isEmpty_ = false;
  const bool isAllRead =
      std::all_of(items_.begin(), items_.end(), [](const DxfItem& item) { return item.wasRead || item.group >= 1000; });
  // Searching for foreign groups is skipped if everything was read, or if this class is known to
  // leave just such groups unread. usual_ learns that from earlier objects in which the search
  // found nothing foreign.
  if (!lists.empty() || (!isAllRead && !usual_.has(object->isA(), items_))) {
    const std::vector<DxfItem> unread(items_.begin(), items_.end());  // copied, as find() marks groups as read
    if (auto foreign = foreign_.find(*object, filer_, items_, lists)) {
      ObjectAccess::extras(*object).foreign = std::move(foreign);
    } else {
      usual_.note(object->isA(), unread);
    }
  }
  setXData(*object, filer_.rdXData());
  return object;
}

void DrawingReader::noteApplications(const OdResBufList& data) {
  for (const OdResBuf& item : data) {
    if (item.type == 1001) applications_.insert(item.text());
  }
}

void DrawingReader::setXData(OdDbObject& object, OdResBufList data) {
  // Leaves the extended data that the object may already have, instead of clearing it.
  if (data.empty()) return;
  for (OdResBuf& item : data)  // resolving a handle reserves it, so that no new object gets it
    if (item.type == 1005) item = {1005, filer_.idOf(OdDbHandle(item.text())).handle().ascii()};
  // The oldest version has no place for newer drawing settings, so they arrive as extended data in
  // pairs of name and text. They are collected here and applied at the end by applySettings(). A
  // last name without a text is ignored.
  const OdResBufList settings = form_.isOldest() ? takeNewerGroups(data, drawingSettings) : OdResBufList();
  for (size_t i = 0; i + 1 < settings.size(); i += 2)
    settings_.emplace_back(settings[i].text(), settings[i + 1].text());
  noteApplications(data);
  object.setXData(data);
}

// ---- Tables ----

void DrawingReader::table() {
  // An unknown table name matches no row and nothing is consumed. When section() is the caller,
  // its loop then passes over the records, as it reacts only to TABLE.
  const DxfItem* name = itemOf(items_, 2);
  for (const NamedTable& table : namedTables()) {
    if (!name || textOf(*name) != table.name) continue;
    const Head head = this->head();
    // A missing table is created with the file's handle if that is free. If the database already
    // has the table under another handle, references to the file's handle are redirected to it.
    if (!(database_.*table.id)()) {
      std::unique_ptr<OdRxObject> made = table.type()->create();
      Object object = castOwned<OdDbObject>(made);
      filer_.take(items_);
      object->dxfInFields(filer_);
      setXData(*object, filer_.rdXData());
      database_.addOdDbObject(std::move(object), {}, freeHandle(head.handle));
    }
    const OdDbObjectId id = (database_.*table.id)();
    if (id.handle() != head.handle) filer_.redirect(head.handle, id);
    auto opened = open<OdDbSymbolTable>(id, OdDb::kForWrite);
    while (advance() && !isAt("ENDTAB")) {
      if (isAt("ENDSEC") || isAt("TABLE") || isAt("SECTION") || isAt("EOF")) return hold();
      // The records are consumed even if the table can't be opened, so that the loop still reaches
      // the end marker.
      if (opened) record(table.what, *opened);
    }
    return;
  }
}

void DrawingReader::record(NameOf what, OdDbSymbolTable& table) {
  const Head head = this->head();
  Object object = readObject(false);
  auto record = castOwned<OdDbSymbolTableRecord>(object);
  if (!record) return;
  OdString name = record->getName();
  hasModel_ |= symbol::isModelSpaceName(name);
  const OdDbHandle handle = freeHandle(head.handle);
  // Decided before the name is replaced below. Layout blocks are treated like other records if
  // they exist already, not like blocks read in part.
  const bool isBlock = what == NameOf::kBlock && !symbol::isLayoutBlockName(name);
  name = filer_.nameOf(what, nameIn(items_));
  // Entities in DXF files refer to text styles by name, so only shape files can do without one.
  const auto* style = castTo<OdDbTextStyleTableRecord>(record.get());
  // A record needs a name to be found in its table. With the handle 2F it becomes "Unnamed 2F".
  if (name.empty() && !(style && style->isShapeFile())) name = L"Unnamed " + handle.ascii();
  record->setName(name);
  // add() takes over the record only if it succeeds. If `record` is still set afterwards, the name
  // was refused and the existing record is filled instead.
  auto added = table.add(std::move(record), handle);
  if (!added && record) {
    // The record exists already, because an earlier object referred to it. A block that has been read in
    // part keeps its properties.
    added = open<OdDbSymbolTableRecord>(table.getAt(name), OdDb::kForWrite);
    if (added && isBlock) {
      // readObject() has consumed the groups, so they are handed over again. Reading them into the
      // existing block keeps the entities it contains, and its name and extended data are set
      // anew.
      filer_.take(items_);
      added->dxfInFields(filer_);
      added->setName(name);
      setXData(*added, filer_.rdXData());
    } else if (added)
      added->copyFrom(record.get());
  }
  // findHeaderStyles() and findUndefined() treat whatever isn't in this set as merely referred to.
  if (added) defined_.insert(added->objectId());
  if (added && form_.isOldest() && isAt("DIMSTYLE")) {
    constexpr int decimals = 271;
    // The oldest version doesn't have this group itself. If it is present, addNewerGroups() has
    // restored it from extended data, and findDimensionUnits() must leave the style as it is.
    if (itemOf(items_, decimals)) wholeStyles_.insert(added->objectId());
    for (const DxfItem& item : items_) {
      // In a dimension style the groups 5 to 7 hold block names of arrowheads. Group 5 isn't its
      // handle, as it is for other objects.
      if (item.group < 5 || item.group > 7 || textOf(item).empty()) continue;
      arrows_.push_back({added->objectId(), item.group, filer_.decoded(textOf(item))});
    }
  }
  if (!added || added->handle() == head.handle || head.handle.isNull()) return;
  // Several records may have the same handle, but not the same name.
  filer_.redirect(head.handle, handle.isNull() ? OdDbObjectId() : added->objectId());
}

// ---- Blocks and entities ----

OdDbObjectId DrawingReader::layoutBlock(const wchar_t* name) {
  return namedObject(database_, NameOf::kBlock, name, true);
}

void DrawingReader::beginBlock() {
  const Head head = this->head();
  OdString name, path, comments;
  OdGePoint3d origin;
  int flags = 0;
  // A copy without the groups of other programs, so that a foreign group 2 or 10 can't replace the
  // name or base point.
  std::vector<DxfItem> own = ownItems(items_);
  completePoints(own);
  filer_.take(own);
  while (int group = filer_.nextItemOfAnyClass()) {
    if (group == 2) name = filer_.nameOf(NameOf::kBlock, filer_.rdString());
    if (group == 1) path = filer_.rdString();
    if (group == 4) comments = filer_.rdString();
    if (group == 10) origin = filer_.rdPoint3d();
    if (group == 70) flags = filer_.rdInt16();
  }
  // The oldest files spell the names of the two layout blocks with a dollar sign.
  if (equalNoCase(name, L"$MODEL_SPACE")) name = L"*Model_Space";
  if (equalNoCase(name, L"$PAPER_SPACE")) name = L"*Paper_Space";
  hasModel_ |= symbol::isModelSpaceName(name);
  // The owner handle is tried first, as it leads to the block record even if the names differ.
  // Otherwise the block is found by name or created.
  block_ = open<OdDbBlockTableRecord>(head.owner, OdDb::kForWrite);
  if (!block_) block_ = open<OdDbBlockTableRecord>(namedObject(database_, NameOf::kBlock, name, true), OdDb::kForWrite);
  const bool isFilled = block_ && !block_->newIterator().done();
  // A block that already has entities mustn't receive those of another one. If DOOR occurs twice,
  // the second goes into a block with a free name and references stay with the first. If the owner
  // handle of WINDOW leads to the filled DOOR, the new block is the only WINDOW, so references to
  // that name are redirected to it. Layout blocks may be filled in several parts.
  if (!block_ || (isFilled && !name.empty() && !symbol::isLayoutBlockName(name))) {
    const bool isSame = block_ && name == block_->getName();  // some programs repeat a block for each of its insertions
    const OdDbObjectId another = namedObject(database_, NameOf::kBlock, filer_.freeName(NameOf::kBlock, name), true);
    if (!isSame) filer_.redirect(NameOf::kBlock, textIn(own, 2), another);
    block_ = open<OdDbBlockTableRecord>(another, OdDb::kForWrite);
  }
  if (block_) {
    block_->setOrigin(origin);
    if (!comments.empty()) block_->setComments(comments);
    if (!path.empty()) block_->setPathName(path);
    // The name becomes a prefix of the reference's symbols. With an asterisk they would look like anonymous blocks.
    if (flags & 4 && block_->getName().find(L'*') == OdString::npos) block_->setReference(true, flags & 8);
  }
  const OdDbObjectId id = block_ ? block_->objectId() : OdDbObjectId();
  defined_.insert(id);
  if (form_.isOldest() && id)
    setXData(*block_, filer_.rdXData());  // the oldest files have no block records
  else
    keepEdgeData(id, &ForeignGroups::beginData);
  // Entities that are ready are taken directly after the block's beginning and again after each
  // one that was read here. Both ways keep the order of the file.
  if (id) takeMade(id);
  while (advance() && !isAt("ENDBLK")) {
    if (isAt("ENDSEC") || isAt("BLOCK") || isAt("SECTION") || isAt("EOF")) return hold();
    if (id) {
      entity(id);
      takeMade(id);
    }
  }
  keepEdgeData(id, &ForeignGroups::endData);
}

void DrawingReader::keepEdgeData(OdDbObjectId id, OdResBufList ForeignGroups::*edge) {
  // Extended data comes last in an object, so looking at the last group is enough.
  if (items_.empty() || items_.back().group < 1000) return;
  const auto block = open<OdDbBlockTableRecord>(id);
  if (!block) return;
  filer_.take(items_);
  ObjectExtras& extras = ObjectAccess::extras(*block);
  // The groups are shared through a pointer, so a changed copy replaces them. Other holders of the
  // old ones see no difference.
  auto kept = extras.foreign ? std::make_shared<ForeignGroups>(*extras.foreign) : std::make_shared<ForeignGroups>();
  (*kept).*edge = filer_.rdXData();
  noteApplications((*kept).*edge);
  extras.foreign = std::move(kept);
}

// Determines the space that an entity belongs to. Some files use another name for the model space
// block, so its entities decide.
OdDbObjectId DrawingReader::spaceOf(const Head& head) {
  // The named owner is accepted if it is a layout block, or if the entity is marked for paper
  // space and the owner is some block. Otherwise group 67 alone decides between the two standard
  // spaces.
  const bool isInPaperSpace = integerOf(items_, 67);
  if (const auto block = open<OdDbBlockTableRecord>(head.owner);
      block && (isInPaperSpace || symbol::isLayoutBlockName(block->getName())))
    return head.owner;
  const OdDbObjectId space = layoutBlock(isInPaperSpace ? L"*Paper_Space" : L"*Model_Space");
  // Here the handle as written in the file is needed, not the resolved id in `head`. After the
  // redirection, later references to the unnamed model space lead to the real one.
  if (!isInPaperSpace && !hasModel_) filer_.redirect(headOf(type_, items_).owner, space);
  return space;
}

void DrawingReader::entities() {
  // From here on the owner of each entity decides about its block. The first entity always passes
  // through entity(), because takeMade() adds nothing while no block is open.
  block_.close();
  forEachUntil("ENDSEC", [&] {
    entity({});
    takeMade({});
  });
}

// Adds the entities that ReadAhead has created for the following positions. Without `block`, stops at the
// first one for another block.
void DrawingReader::takeMade(OdDbObjectId block) {
  // With a held object the input already stands behind it. Taking entities now would add them
  // before that object.
  if (!ahead_ || held_) return;
  const InputPlace begin = in_.nextPlace();
  InputPlace place = begin;
  while (MadeEntity* made = ahead_->take(place)) {
    letEscEnd();
    const uint64_t owner = made->head.owner;  // missing in old files
    const OdDbObjectId to = block ? block : owner ? filer_.idOf(owner) : database_.getModelSpaceId();
    // An entity that ends the loop isn't lost. `place` still stands before it, so the input
    // continues there and it is read in the ordinary way. Parts are left for
    // readObjectWithParts().
    if (made->isPart || !block_ || to != block_->objectId()) break;
    setXData(*made->object, std::move(made->xData));
    block_->appendOdDbEntity(std::move(made->object), freeHandle(made->head.handle));
    isEmpty_ = false;
    place = made->end;
  }
  // Moves the input past the entities added here, so that advance() doesn't deliver them a second
  // time.
  if (place != begin) in_.goTo(place);
}

void DrawingReader::entity(OdDbObjectId block) {
  for (const char* part : {"SEQEND", "VERTEX", "ATTRIB", "BLOCK", "ENDBLK"})
    if (isAt(part)) return;  // parts of an incomplete object
  const Head head = this->head();
  // Comparing with the open block first saves the search in spaceOf() for the usual run of
  // entities with one owner.
  if (!block) block = block_ && head.owner == block_->objectId() ? head.owner : spaceOf(head);
  if (!block_ || block_->objectId() != block) block_ = open<OdDbBlockTableRecord>(block, OdDb::kForWrite);
  if (!block_) return;
  // Comes before the viewport itself is read, so that the one for the layout stands first in the
  // block. The handle is chosen only afterwards, as the added viewport takes one too.
  if (isAt("VIEWPORT") && symbol::isLayoutBlockName(block_->getName())) addMissingLayout();
  OdDbHandle handle = freeHandle(head.handle);

  Object object;
  // The following subentities belong to it, whether group 66 announces them or not.
  if (isAt("POLYLINE") || isAt("INSERT")) {
    // The parts are added before their owner and need its id. An entity without a usable handle
    // therefore gets the next free one now, and the id is reserved for it.
    if (handle.isNull()) handle = database_.handseed();
    object = readObjectWithParts(database_.getOdDbObjectId(handle, true));
  } else {
    object = readObject(true);
  }
  if (object) block_->appendOdDbEntity(std::move(object), handle);
}

// The first viewport of a layout represents the layout itself. Some programs omit it, or its number. It can be
// recognised, as its view height equals its height.
void DrawingReader::addMissingLayout() {
  // insert() reports false if the layout has been dealt with, so just its first viewport in the
  // file is examined.
  if (!sheets_.insert(block_->objectId()).second) return;
  const std::vector<DxfItem> own = ownItems(items_);
  const DxfItem *number = itemOf(own, 69), *height = itemOf(own, 41), *shown = itemOf(own, 45);
  // Goes on if the number is above 1, or if it is missing and the two heights differ. With number
  // 2 the viewport of the layout was omitted. Without a number, heights of 200 and 200 mean that
  // this is the layout's own viewport, and 200 and 5000 that it is another.
  if (number ? number->integer <= 1 : !height || !shown || height->real[0] == shown->real[0]) return;
  OdGePoint3d low, high(420, 297, 0);
  for (const auto& [name, value] : header_) {
    if (name == L"PLIMMIN") low = value.point();
    if (name == L"PLIMMAX") high = value.point();
  }
  std::vector<DxfItem> groups;
  const auto add = [&](int group, double x, double y = 0) {
    DxfItem& item = groups.emplace_back();
    item.group = group;
    item.kind = group < 40 ? DxfItem::kPoint : DxfItem::kReal;
    item.length = 3;
    item.real[0] = x;
    item.real[1] = y;
  };
  // Centres the viewport on the paper limits with a margin. For the default of 420 by 297 the
  // centre is 210, 148.5, the width 462 and the height 326.7. Groups 41 and 45 are equal, which is
  // the sign tested for above.
  constexpr double margin = 1.1;
  const OdGePoint3d middle = lerp(low, high, 0.5);
  add(10, middle.x, middle.y);
  add(12, middle.x, middle.y);
  add(40, (high.x - low.x) * margin);
  add(41, (high.y - low.y) * margin);
  add(45, (high.y - low.y) * margin);
  const OdRxClass* type = OdRxClass::find(L"AcDbViewport");
  std::unique_ptr<OdRxObject> made = type ? type->create() : nullptr;
  Object sheet = castOwned<OdDbObject>(made);
  filer_.take(groups);
  if (sheet && sheet->dxfInFields(filer_) == eOk) block_->appendOdDbEntity(std::move(sheet));
}

// Some programs store the elevation of a polyline only in its vertices. If these have different ones, it is a 3D
// polyline, unless it has arcs, widths or curve fitting.
void DrawingReader::findHeights(std::vector<DxfItem>& items) {
  const auto number = [](std::span<const DxfItem> of, int group, int axis = 0) {
    const DxfItem* item = itemOf(of, group);
    return item ? item->real[axis] : 0;
  };
  const auto bends = [&](std::span<const DxfItem> of) { return number(of, 40) || number(of, 41) || number(of, 42); };
  constexpr int smooth = 2 | 4, in3d = 8, ofOtherKind = 16 | 32 | 64;
  const int64_t flags = integerOf(items_, 70);
  // With markers, or as a 3D polyline or mesh, the kind is already certain. The test must precede
  // the loop below, since next() replaces what items_ refers to.
  if (!isAt("POLYLINE") || itemOf(items_, 100) || flags & (in3d | ofOtherKind)) return;
  completePoints(items);
  const double own = number(items, 10, 2);
  const InputPlace first = in_.nextPlace();
  // Looks ahead over the vertices and then returns, so readObjectWithParts() reads them again as
  // usual.
  std::vector<double> heights;
  bool isFlat = flags & smooth || bends(items_);
  while (in_.next() && in_.type() == "VERTEX") {
    completePoints(in_.items());
    heights.push_back(number(in_.items(), 10, 2));
    isFlat |= bends(in_.items());
  }
  in_.goTo(first);
  const auto differ = [](double a, double b) { return std::abs(a - b) > pointToleranceAt({}); };
  // Heights of 5, 5, 5 count as flat: if the polyline has no elevation of its own, it gets 5.
  // Heights of 0, 0, 5 differ, so bit 8 is added to the flags, and a closed polyline goes from 1
  // to 9. Arcs, widths or smoothing force the flat case, where the first vertex decides.
  isFlat |= std::ranges::adjacent_find(heights, differ) == heights.end();
  if (isFlat && (heights.empty() || own)) return;
  DxfItem item;
  if (isFlat) {
    item.group = 10;
    item.kind = DxfItem::kPoint;
    item.length = 3;
    item.real[2] = heights.front();
  } else {
    item.group = 70;
    item.integer = flags | in3d;
  }
  std::erase_if(items, [&](const DxfItem& one) { return one.group == item.group; });
  items.insert(items.begin(), item);
}

// Reads an entity with its subentities. Their ids are passed to it as additional groups, so they are read first.
DrawingReader::Object DrawingReader::readObjectWithParts(OdDbObjectId id) {
  // Reading the parts replaces the current object in the input, so its type, groups and texts are
  // copied first. The texts are in a deque because its elements keep their address when more are
  // added, and the items point to them.
  const std::string type(type_);
  std::vector<DxfItem> items(items_.begin(), items_.end());
  std::deque<std::string> texts;
  for (DxfItem& item : items) {
    if (item.kind != DxfItem::kText && item.kind != DxfItem::kBytes && item.kind != DxfItem::kHex) continue;
    item.text = texts.emplace_back(item.text, item.length).data();
  }
  std::vector<DxfItem> parts;
  const auto add = [&](Object part, OdDbHandle handle) {
    // A part that claims the reserved handle gets a new one. Otherwise the polyline or insert
    // couldn't take its place afterwards.
    if (handle == id.handle()) handle = {};  // reserved for the owner, which is added later
    if (!part) return;
    const OpenedObject added = database_.addOdDbObject(std::move(part), id, handle);
    if (!added.object()) return;
    DxfItem& item = parts.emplace_back();
    item.group = OdDbDxfFiler::kPart;
    item.kind = DxfItem::kId;
    item.id = added.object()->objectId().stub();
  };
  // Some programs omit the polyline type and the default width in vertices.
  enum { kOf3dPolyline = 32, kOfMesh = 64 };
  findHeights(items);
  std::vector<ForeignList> lists;
  const OdRxClass* found = classFinder_.find(type, foreign_.withoutLists(items, false, filer_, lists));
  const OdString kind = found ? found->name() : OdString();
  const int64_t vertexFlag = kind == L"AcDb3dPolyline" ? kOf3dPolyline : kind == L"AcDbPolygonMesh" ? kOfMesh : 0;
  // Only widths other than 0 are passed on to vertices that have none themselves.
  std::vector<DxfItem> widths;
  if (kind == L"AcDb2dPolyline")
    std::ranges::copy_if(ownItems(items), std::back_inserter(widths),
                         [](const DxfItem& item) { return (item.group == 40 || item.group == 41) && item.real[0]; });
  while (true) {
    // Parts made in advance don't know the default widths, so with widths the vertices are read
    // here instead.
    if (MadeEntity* made = ahead_ && !held_ && widths.empty() ? ahead_->take(in_.nextPlace()) : nullptr;
        made && made->isPart) {
      setXData(*made->object, std::move(made->xData));
      in_.goTo(made->end);
      add(std::move(made->object), freeHandle(made->head.handle));
      continue;
    }
    if (!advance() || isAt("SEQEND")) break;
    if (!isAt("VERTEX") && !isAt("ATTRIB")) {
      hold();
      break;
    }
    // Inserts before the extended data, which has to stay last. Since the vector may move its
    // elements, items_ is set again afterwards.
    const auto addItem = [&](const DxfItem& item) {
      std::vector<DxfItem>& all = in_.items();
      all.insert(std::ranges::find_if(all, [](const DxfItem& one) { return one.group >= 1000; }), item);
      items_ = all;
    };
    // A vertex of a 3D polyline must have bit 32 and one of a mesh bit 64. If group 70 is missing,
    // it is added first and then receives the bit.
    if (vertexFlag && !(integerOf(ownItems(items_), 70) & vertexFlag)) {
      DxfItem kind;
      kind.group = 70;
      if (!itemOf(items_, 70)) addItem(kind);
      const_cast<DxfItem*>(itemOf(items_, 70))->integer |= vertexFlag;
    }
    for (const DxfItem& width : widths)
      if (!itemOf(items_, width.group)) addItem(width);
    const OdDbHandle handle = freeHandle(head().handle);
    add(readObject(true), handle);
  }
  // `before` is the part of `items` that belongs to the entity itself, so its end is where the ids
  // are inserted, ahead of later groups.
  const auto before = ownGroups(fromUtf8(type), items);
  items.insert(items.begin() + (before.data() + before.size() - items.data()), parts.begin(), parts.end());
  type_ = type;
  items_ = items;
  Object object = readObject(true);
  // Both refer to local copies that end with this method. Callers must not use the current object
  // after this; the next advance() sets it again.
  type_ = {};
  items_ = {};
  return object;
}

// ---- Dictionaries and other objects ----

void DrawingReader::object() {
  const Head head = this->head();
  // A rough estimate of the memory as result buffers, taken before reading and kept for
  // findOwners().
  size_t size = 0;
  for (const DxfItem& item : items_) size += sizeof(OdResBuf) + item.length * sizeof(wchar_t);
  Object object = readObject(false);
  if (!object) return;
  if (castTo<OdDbSymbolTableRecord>(object.get())) return void(++lost_);  // unreachable outside of a table
  const OdDbObjectId root = database_.getNamedObjectsDictionaryId();
  // The root dictionary is only a provisional owner. The one named in the file may not have been
  // read yet, so it is noted in unowned_.
  const auto added = database_.addOdDbObject(std::move(object), root, freeHandle(head.handle));
  if (root && added.object()) unowned_[added.object()->objectId().stub()] = {head.owner.stub(), size};
}

void DrawingReader::findUndefined() {
  for (const auto& [what, _, id] : filer_.names()) {
    // Names that were referred to but never defined. Only linetypes other than the reserved ones,
    // and blocks that have references, are reported, as other missing records don't count as
    // shown.
    if (defined_.contains(id)) continue;
    const OdString name = nameOfObject(id);
    const auto block = open<OdDbBlockTableRecord>(id);
    const bool isShown =
        what == NameOf::kLinetype ? !isNameOfSystem(name) : block && !block->getBlockReferenceIds().isEmpty();
    if (isShown && !name.empty()) knownFile(database_).missingNames.insert(name);
  }
}

// ---- Settings ----

void DrawingReader::applyHeader() {
  const auto isUnit = [](const auto& row) { return row.first == L"INSUNITS"; };
  // A file that says nothing about units mustn't take over the default of the new database.
  if (!form_.isNative() && std::ranges::none_of(header_, isUnit)) database_.setInsunits(OdDb::kUnitsUndefined);
  OdDbDate created = database_.tdcreate(), updated = database_.tdupdate(), edited, timer;
  const std::pair<const wchar_t*, OdDbDate*> times[] = {
      {L"TDCREATE", &created}, {L"TDUPDATE", &updated}, {L"TDINDWG", &edited}, {L"TDUSRTIMER", &timer}};
  // Variables that the header omits have the values of the dimension style.
  for (const auto& [name, value] : header_)
    if (name == L"DIMSTYLE") database_.setHeaderVar(name, value);
  if (const auto style = open<OdDbDimStyleTableRecord>(database_.dimstyle())) database_.setDimstyleData(*style);
  for (auto& [name, value] : header_) {
    for (auto [timeName, time] : times) {
      // Values that aren't finite are ignored and the rest is limited, so -5 becomes 0. Times
      // missing in the file keep the values the variables started with.
      if (name == timeName && std::isfinite(value.real())) time->days = std::clamp(value.real(), 0.0, 1e7);
    }
    const int at = findHeaderVariable(name);
    const HeaderKind kind = at < 0 ? HeaderKind::kShort : headerVariables()[at].kind;
    // Colours are set as text here: 256 becomes BYLAYER, 0 becomes BYBLOCK and 7 becomes "7". A
    // value that already has a text is left alone.
    if (kind == HeaderKind::kColor && value.text().empty()) {
      const int64_t index = value.integer();
      value.value = OdString(index == 256 ? L"BYLAYER" : index == 0 ? L"BYBLOCK" : formatText(L"%d", index));
    } else if (std::holds_alternative<ads_name>(value.value)) {
      // The variable was read as a reference to an object. Its name is what the header takes, and
      // the first word holds the address behind the id.
      value.value = nameOfObject(OdDbObjectId(reinterpret_cast<OdDbStub*>(intptr_t(value.name().word[0]))));
    }
    database_.setHeaderVar(name, value);
    if (name != L"DIMUNIT" && name != L"DIMFIT") continue;
    // The newer variables are more precise, so DIMUNIT and DIMFIT only count if they contradict them.
    OdDbDimStyleTableRecord now;
    database_.getDimstyleData(now);
    // The newer values are converted to the old form and compared. If the result is equal, the old
    // variable adds nothing and the finer distinction is kept.
    if (name == L"DIMUNIT" && dimunitOf({now.dimlunit(), now.dimfrac()}) != value.integer()) {
      const DimensionUnit unit = unitOfDimunit(int(value.integer()));
      database_.setHeaderVar(L"DIMLUNIT", {RTSHORT, unit.format});
      database_.setHeaderVar(L"DIMFRAC", {RTSHORT, unit.fraction});
    }
    if (name == L"DIMFIT" && dimfitOf({now.dimatfit(), now.dimtmove()}) != value.integer()) {
      const DimensionFit fit = fitOfDimfit(int(value.integer()));
      database_.setHeaderVar(L"DIMATFIT", {RTSHORT, fit.fit});
      database_.setHeaderVar(L"DIMTMOVE", {RTSHORT, fit.movement});
    }
  }
  findDimensionColors();
  database_.setTimes(created, updated, edited, timer);
  readSummaryHeader(database_, header_);
}

// Some programs store names instead of handles for the text style and arrowheads of a dimension style. Names like "25"
// or "Beef" are valid hexadecimal numbers and were read as handles.
void DrawingReader::findNamesInHandles() {
  const auto table = [&](DimensionVariable::Kind kind) {
    return database_.getSymbolTable(kind == DimensionVariable::kTextStyle  ? database_.getTextStyleTableId()
                                    : kind == DimensionVariable::kLinetype ? database_.getLinetypeTableId()
                                                                           : database_.getBlockTableId());
  };
  for (OdDbObjectId id : database_.getSymbolTable(database_.getDimStyleTableId())->newIterator()) {
    auto style = open<OdDbDimStyleTableRecord>(id, OdDb::kForWrite);
    for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
      const DimensionValue value = style->value(Dim(i));
      const auto* named = std::get_if<OdDbObjectId>(&value);
      if (!named || named->isNull()) continue;
      const auto all = table(dimensionVariable(Dim(i)).kind);
      // A style named "25" was read as the handle 25, which usually belongs to an object of
      // another class or to none. The handle written as text gives back the name, which is then
      // looked up in the right table. If the object has the expected class, the value was a real
      // handle and stays.
      if (named->objectClass() != all->recordClass()) style->setValue(Dim(i), all->getAt(named->handle().ascii()));
    }
  }
}

// Dimension styles that the file refers to but doesn't define get the values of the header.
void DrawingReader::findHeaderStyles() {
  for (const auto& [name, value] : header_)
    if (findDimensionVariable(name)) database_.setHeaderVar(name, value);
  const auto styles = database_.getSymbolTable(database_.getDimStyleTableId());
  // Guarantees at least one dimension style. As the file doesn't define it, the loop below fills
  // it from the header as well.
  if (styles->newIterator().done()) namedObject(database_, NameOf::kDimStyle, L"Standard", true);
  for (OdDbObjectId id : styles->newIterator())
    if (!defined_.contains(id)) database_.getDimstyleData(*open<OdDbDimStyleTableRecord>(id, OdDb::kForWrite));
}

// In the oldest version, dimensions use the number format of the drawing.
void DrawingReader::findDimensionUnits() {
  const auto find = [this](const wchar_t* name) {
    return std::ranges::find(header_, name, [](const auto& row) { return row.first; });
  };
  if (!form_.isOldest() || find(L"LUNITS") == header_.end()) return;
  const auto number = [&](const wchar_t* name) {
    const auto row = find(name);
    // Setting the variable and reading it back returns the file's value if it was accepted, and
    // otherwise the one the database had before.
    if (row != header_.end()) database_.setHeaderVar(name, row->second);  // rejects invalid values
    OdResBuf value;
    database_.headerVar(name, value);
    return int(value.integer());
  };
  // Converts the drawing's units to the numbering of DIMUNIT, in which 4 and 5 are the stacked
  // forms. Up to 3 both agree, while 4 becomes 6 and 5 becomes 7.
  const DimensionUnit unit = unitOfDimunit(number(L"LUNITS") > 3 ? number(L"LUNITS") + 2 : number(L"LUNITS"));
  for (OdDbObjectId id : database_.getSymbolTable(database_.getDimStyleTableId())->newIterator()) {
    const auto style = open<OdDbDimStyleTableRecord>(id, OdDb::kForWrite);
    if (!style || wholeStyles_.contains(id)) continue;
    style->setDimlunit(unit.format);
    style->setDimfrac(unit.fraction);
    style->setDimdec(number(L"LUPREC"));
    style->setDimtdec(number(L"LUPREC"));
    style->setDimaunit(number(L"AUNITS"));
    style->setDimadec(number(L"AUPREC"));
    // Tolerances use the same format as dimensions.
    style->setDimtzin(style->dimzin());
    style->setDimalttd(style->dimaltd());
  }
}

// The header only stores the nearest colour index. Takes the exact colour from the current dimension style.
void DrawingReader::findDimensionColors() {
  const auto style = open<OdDbDimStyleTableRecord>(database_.dimstyle());
  if (!style || style->xData(dimensionColorData).empty()) return;
  OdDbDimStyleTableRecord current;
  database_.getDimstyleData(current);
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
    if (dimensionVariable(Dim(i)).kind != DimensionVariable::kColor) continue;
    const DimensionValue exact = style->value(Dim(i));
    const int index = std::get<OdCmColor>(current.value(Dim(i))).colorIndex();
    // The exact colour counts only while its nearest index equals the one from the header. If the
    // header says 3 and the style's colour is nearest to 1, the header was changed later and wins.
    if (std::get<OdCmColor>(exact).colorIndex() == index) current.setValue(Dim(i), exact);
  }
  database_.setDimstyleData(current);
}

// Applies a stored exact colour, unless another program has changed the colour index since then.
void DrawingReader::setExactColor(const OdString& name, const OdString& exact) {
  const int variable = findHeaderVariable(name);
  const auto index = [&] {
    if (variable >= 0) return int64_t(std::get<OdCmColor>(database_.state().header[size_t(variable)]).colorIndex());
    OdResBuf value;
    database_.headerVar(name, value);
    return value.integer();
  };
  OdResBuf nearest;
  database_.headerVar(name, nearest);
  // Compares the index before and after setting the exact colour. If the header says 5 and the
  // stored colour is nearest to 1, the index changes and the old value is put back. A variable
  // that the header doesn't contain can't contradict, so the exact colour stays.
  const int64_t told = index();
  if (database_.setHeaderVar(name, {RTSTR, exact}) != eOk) return;
  const bool isInHeader = std::ranges::count(header_, name, [](const auto& row) { return row.first; });
  if (isInHeader && index() != told) database_.setHeaderVar(name, nearest);
}

// Determines the current plot style. The stored setting is ignored if another program has changed it since.
void DrawingReader::findPlotStyle() {
  int kind = -1;
  OdString named;
  for (const auto& [name, value] : header_) {
    if (name == L"CEPSNTYPE") kind = int(value.integer());
    if (name == L"CEPSNID" || name == L"CPSNID") named = value.text();
  }
  OdResBuf now;
  if (kind < 0 || form_.isNative() || database_.plotStyleMode() || !database_.headerVar(L"CPLOTSTYLE", now)) return;
  // kind isn't negative here, so it is a valid index into the list. From kNamedPlotStyle on, the
  // name read from the header is used, and an empty one changes nothing.
  if (kind < kNamedPlotStyle) named = usualPlotStyles[kind];
  if (!named.empty() && !equalNoCase(named, now.text())) database_.setHeaderVar(L"CPLOTSTYLE", {RTSTR, named});
}

// Returns false only for an unknown name. True means that the name was recognised, even if the
// value was refused.
bool DrawingReader::applySetting(const OdString& name, const OdString& text) {
  const int at = findHeaderVariable(name);
  const DimensionVariable* dimension = findDimensionVariable(name);
  if (at < 0 && !dimension) return false;
  using Kind = DimensionVariable::Kind;
  // The header's own table takes precedence over the dimension variables. The comparison with
  // kBool depends on the order of the enumeration, so a new kind must be inserted with care.
  const HeaderKind kind = at >= 0                           ? headerVariables()[at].kind
                          : dimension->kind == Kind::kReal  ? HeaderKind::kReal
                          : dimension->kind == Kind::kColor ? HeaderKind::kColor
                          : dimension->kind <= Kind::kBool  ? HeaderKind::kShort
                                                            : HeaderKind::kText;
  if (kind == HeaderKind::kColor)
    setExactColor(name, text);
  else
    database_.setHeaderVar(name, settingValue(kind, text));
  return true;
}

void DrawingReader::applySettings() {
  // Settings from extended data are applied first, so one in the dictionary prevails if both name
  // the same variable.
  for (const auto& [name, text] : settings_) applySetting(name, text);
  const OdDbObjectId id = database_.getDictionaryId(settingDictionaryName);
  const auto dictionary = open<OdDbDictionary>(id, OdDb::kForWrite);
  if (!dictionary) return;
  for (const auto& entry : dictionary->entries()) {
    const auto value = open<OdDbDictionaryVar>(entry.id, OdDb::kForWrite);
    if (!value || !applySetting(entry.name, value->value())) continue;
    // An applied setting now lives in the database itself, so the stored copy is removed. Unknown
    // ones stay in the dictionary, which is then kept too.
    dictionary->remove(entry.id);
    value->erase();
  }
  if (dictionary->numEntries()) return;
  database_.getNamedObjectsDictionary(OdDb::kForWrite)->remove(id);
  dictionary->erase();
}

}  // namespace

// Compares with the lowest number of each version, so marks in between count as the older one:
// AC1015 gives 2000 and AC1016 does as well. Numbers above 1032 are read as 2018. Text without
// "AC" or without digits leaves 0 and gives R12.
OdDb::DwgVersion versionOfMark(std::string_view mark) {
  int number = 0;
  if (mark.starts_with("AC")) std::from_chars(mark.data() + 2, mark.data() + mark.size(), number);
  if (number >= 1032) return OdDb::k2018;
  if (number >= 1027) return OdDb::k2013;
  if (number >= 1024) return OdDb::k2010;
  if (number >= 1021) return OdDb::k2007;
  if (number >= 1018) return OdDb::k2004;
  if (number >= 1015) return OdDb::k2000;
  if (number >= 1012) return OdDb::kR14;
  return OdDb::kR12;
}

// The version and code page are asked for after read(), as they are found only while reading. The
// problem text may be filled although the result is eOk, so callers should look at both.
ReadDrawing readDrawing(OdDbDatabase& database, GroupInput& input) {
  DrawingReader reader(database, input);
  const OdResult result = reader.read();
  return {result, reader.problem(), reader.version(), reader.codePage()};
}
