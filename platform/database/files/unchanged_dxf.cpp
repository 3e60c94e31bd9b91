/*
 * Saves a drawing as DXF so that records, header variables and sections of the file it was read
 * from are kept where the drawing hasn't changed them. The constructor cuts the text of the file
 * into records sorted by handle and notes those that don't match the drawing. write lets the
 * drawing produce its objects, then settles in several rounds which of them can be replaced by a
 * copy. For the others restoreValues compares with a second reading of the file to bring back its
 * values. writeAll finally merges both, in the order of the new objects.
 */
#include "database/files/unchanged_dxf.h"

#include <charconv>

#include "database/drawing_state.h"
#include "database/files/drawing_reader.h"
#include "database/files/drawing_writer.h"
#include "database/files/dxf_classes.h"
#include "database/files/dxf_header.h"
#include "database/files/original_file.h"
#include "database/files/original_values.h"
#include "database/files/sorted_handles.h"
#include "database/named_tables.h"
#include "database/summary_info.h"

namespace {

constexpr std::string_view bodySection = "ACDSDATA", bodySchema = "AcDb3DSolid_ASM_Data";

template <size_t count>
bool isAmong(std::string_view name, const std::string_view (&names)[count]) {
  return std::ranges::find(names, name) != std::end(names);
}
bool isEdge(std::string_view type) { return isAmong(type, {"BLOCK", "ENDBLK", "SEQEND"}); }
// Parts follow the INSERT or POLYLINE that they belong to. SEQEND is both a part and an edge.
bool isPart(std::string_view type) { return isAmong(type, {"VERTEX", "ATTRIB", "SEQEND"}); }
// Types of records that the reader may not keep as objects: settings, and texts that are further columns of others.
bool isTakenApart(std::string_view type) { return isAmong(type, {"DICTIONARY", "DICTIONARYVAR", "MTEXT"}); }

// The first item of a group, in the subclass with this marker or anywhere.
const DxfItem* itemOf(std::span<const DxfItem> items, int group, std::string_view marker = {}) {
  bool isInside = marker.empty();
  for (const DxfItem& item : items) {
    // Each marker opens its own subclass, so the next one ends the search area: with AcDbLayout,
    // group 1 of AcDbPlotSettings before it is skipped.
    if (item.group == 100 && !marker.empty()) isInside = textOf(item) == marker;
    if (isInside && item.group == group) return &item;
  }
  return nullptr;
}
std::string_view textIn(std::span<const DxfItem> items, int group, std::string_view marker = {}) {
  const DxfItem* item = itemOf(items, group, marker);
  return item ? textOf(*item) : std::string_view();
}

// The text is given apart from the item, because callers decode it differently: from UTF-8 for new
// objects, from the code page of the file for its own items. Kinds that aren't text ignore it.
void writeItem(const DxfItem& item, const OdString& text, DxfOutput& out) {
  switch (item.kind) {
    case DxfItem::kInteger:
      return out.integer(item.group, item.integer);
    case DxfItem::kReal:
      return out.real(item.group, item.real[0]);
    case DxfItem::kPoint:
      return out.point(item.group, item.real, int(item.length));
    case DxfItem::kHandle:
      return out.handle(item.group, uint64_t(item.integer));
    case DxfItem::kBytes:
      return out.bytes(item.group, {reinterpret_cast<const uint8_t*>(item.text), item.length});
    default:
      return out.text(item.group, text);
  }
}

void writeObject(std::string_view type, std::span<const DxfItem> items, DxfOutput& out) {
  out.word(0, type);
  for (const DxfItem& item : items) writeItem(item, fromUtf8(textOf(item)), out);
}

}  // namespace

// The mark tells whether records can be copied as they are. Before version 2007 their texts depend
// on the code page, so it is part of the mark.
std::string UnchangedDxf::markOf(const FileForm& form) {
  const std::string version = std::string("DXF ") + markOfVersion(form.version);
  return form.version < OdDb::k2007 ? version + " " + utf8(form.codePage) : version;
}

// Writes a binary file again as text, so that its records can be copied into one. page is the
// encoding of the texts in the file, form.codePage that of the result.
std::string UnchangedDxf::textOfBinary(std::string_view file, const FileForm& form, const OdString& page) {
  const DxfText texts(form.version, page);
  DxfOutput out(form.version, 16, form.codePage);
  for (DxfInput in(file); in.next();) {
    out.word(0, in.type());
    for (const DxfItem& item : in.items()) writeItem(item, texts.decode(textOf(item)), out);
    if (in.type() == "EOF") break;
  }
  return std::move(out.data());
}

std::unique_ptr<UnchangedDxf> UnchangedDxf::of(const OdDbDatabase& drawing, const FileForm& form) {
  const auto& original = drawing.state().file.original;
  if (!original || original->mark != markOf(form)) return nullptr;
  const_cast<OdDbDatabase&>(drawing).state().log.findAsInFile();
  return std::make_unique<UnchangedDxf>(drawing, form, original);
}

UnchangedDxf* UnchangedDxf::in(const FileForm& form) {
  return form.isDxf() ? static_cast<UnchangedDxf*>(form.unchanged) : nullptr;
}

UnchangedDxf::UnchangedDxf(const OdDbDatabase& drawing, const FileForm& form, std::shared_ptr<const OriginalFile> file)
    : UnchangedRecords(drawing),
      original_(std::move(file)),
      file_(original_->contents),
      text_(form.version, form.codePage) {
  // The order counts: findStates and find need the sorted records, and findSettings the root that
  // was found while reading.
  readRecords();
  findStates(records_.size());
  for (OdDbObjectId style : changedTextStyles()) renamed_.insert(nameOfObject(style));
  for (const Record& record : records_)
    if (isEdge(record.type)) addEdge(record.owner, record.type, record.handle);
  findSettings(root_, text_);
}

// ---- Reading ----

void UnchangedDxf::readRecords() {
  DxfInput in(file_);
  std::string_view section;
  size_t beginOfSection = 0;
  // Records lie end to end: each begins where the one before ends, so the text from begin to end
  // is the whole record and can be copied without parsing it again.
  for (size_t begin = in.nextPlace().at, end; in.next() && in.type() != "EOF"; begin = end) {
    end = std::min(in.nextPlace().at, file_.size());
    if (in.type() == "SECTION") {
      section = textIn(in.items(), 2);
      beginOfSection = begin;
      if (section == "HEADER") header_ = in.items();
    }
    if (in.type() == "CLASS") {
      classes_.push_back(text_.decode(textIn(in.items(), 1)));
      const size_t first = classRecords_.empty() ? begin : size_t(classRecords_.data() - file_.data());
      classRecords_ = textBetween(first, end);
    }
    // Records of these sections are dealt with one by one. Others are kept as a whole, except for
    // the header, whose variables are in header_, and the classes, which are in classRecords_.
    if (isAmong(section, {"TABLES", "BLOCKS", "ENTITIES", "OBJECTS"}))
      addRecord(section, in.type(), in.items(), begin, end);
    else if (in.type() == "ENDSEC" && !isAmong(section, {"HEADER", "CLASSES"}))
      otherSections_.emplace_back(section, textBetween(beginOfSection, end));
  }
  // Of several records with one handle the first stays, marked as odd, so that none of them is
  // copied: it can't be told which one the drawing's object came from.
  std::ranges::stable_sort(records_, {}, &Record::handle);
  for (size_t i = 1; i < records_.size(); ++i)
    if (records_[i].handle == records_[i - 1].handle) records_[i].isOdd = records_[i - 1].isOdd = true;
  const auto again = std::ranges::unique(records_, {}, &Record::handle);
  records_.erase(again.begin(), again.end());
}

// Whether the drawing's object no longer has the name in the file; if so, notes that. Finds the object by name if there
// is no handle, as in table records of the oldest version.
bool UnchangedDxf::noteIfRenamed(uint64_t handle, NameOf what, std::string_view name) {
  const OdString inFile = text_.decode(name);
  OdDbStub* slot = handle ? drawing_.state().slots.find(handle) : nullptr;
  const bool isFound = slot && slot->object;
  if (!isFound) slot = namedObject(const_cast<OdDbDatabase&>(drawing_), what, inFile, false).stub();
  // An object found by handle must still have the name; one found by name must still be as in the
  // file, since another object may have taken this name.
  const bool isSame = slot && !slot->isErased() &&
                      (isFound ? nameOfObject(OdDbObjectId(slot)) == inFile : slot->is(OdDbStub::kAsInFile));
  if (!isSame) renamed_.insert(inFile);
  return !isSame;
}

// The name of a table record or block. Skips groups within braces.
static std::string_view nameIn(std::span<const DxfItem> items) {
  bool isInList = false;
  for (const DxfItem& item : items) {
    if (item.group == 102) isInList = textOf(item).starts_with('{');
    if (item.group == 2 && !isInList) return textOf(item);
  }
  return {};
}

void UnchangedDxf::addRecord(std::string_view section, std::string_view type, std::span<const DxfItem> items,
                             size_t begin, size_t end) {
  const ObjectHead head = headOf(type, items);
  // Parts get the last INSERT or POLYLINE as owner, whatever their own head says, so that they are
  // kept or left out with it.
  Record record{head.handle, isPart(type) ? holder_ : head.owner, begin, end, type};
  if (type == "INSERT" || type == "POLYLINE") holder_ = head.handle;
  if (type == "DICTIONARY" && !root_) root_ = head.handle;
  record.isInSpace = section == "ENTITIES";
  const DxfItem* place = type.starts_with("ACAD_PROXY_") ? itemOf(items, 91) : nullptr;
  // The number of a class is firstProxyClass plus its place in the file: with 3 classes,
  // firstProxyClass + 3 is the first number that has none.
  record.isOdd = place && place->integer >= firstProxyClass + int64_t(classes_.size());  // the file lacks its class
  if (type == "MTEXT") addColumns(head.handle, items);
  if (type == "LAYOUT") record.isOdd = noteIfRenamed(head.handle, NameOf::kBlock, textIn(items, 1, "AcDbLayout"));
  // Without an owner and a handle to go by, the block is looked up by name. A mismatch is just
  // noted in renamed_, so that records that contain the name are written anew.
  if (type == "BLOCK" && !head.owner) noteIfRenamed(0, NameOf::kBlock, nameIn(items));
  if (section == "TABLES")
    for (const NamedTable& table : namedTables())
      if (type == table.name) record.isOdd = noteIfRenamed(head.handle, table.what, nameIn(items));
  if (head.handle) records_.push_back(record);
}

// ---- Which records can be copied ----

uint32_t UnchangedDxf::find(uint64_t handle) const { return indexOfHandle(records_, handle); }

// An empty text keeps the record from being copied. Edges are judged by their owner in isWhole()
// instead of by an object of their own.
std::string_view UnchangedDxf::recordOf(uint32_t object) const {
  const Record& record = records_[object];
  const std::string_view text = record.isOdd ? std::string_view() : textBetween(record.begin, record.end);
  if (isEdge(record.type)) return text;
  // The reader may have omitted the object or given it another handle. Copying the record would then duplicate it.
  const OdDbStub* slot = drawing_.state().slots.find(record.handle);
  const bool isThere = slot && slot->object && (!slot->isErased() || isTakenApart(record.type));
  return isThere ? text : std::string_view();
}

// Parses the record again on each call, as only its place in the file is kept. object must be a
// valid index, not none.
std::vector<DxfItem> UnchangedDxf::itemsOf(uint32_t object) const {
  DxfInput in(file_);
  in.goTo({0, records_[object].begin});
  in.next();
  return in.items();
}

bool UnchangedDxf::isWhole(uint32_t object) const {
  const Record& record = records_[object];
  if (isEdge(record.type) && !has(record.owner)) return false;
  if (renamed_.empty() && !isAnyGone_) return true;
  if (renamed_.contains(L"Standard")) return false;  // objects with this style don't store its name
  DxfInput in(file_);
  in.goTo({0, record.begin});
  in.next();
  for (const DxfItem& item : in.items()) {
    uint64_t handle = item.kind == DxfItem::kHandle ? uint64_t(item.integer) : 0;
    const std::string_view text = textOf(item);
    // Extended data holds handles as hexadecimal text, so "1F" is 31. Without this, references
    // from there to erased objects would go unnoticed.
    if (item.group == 1005) std::from_chars(text.data(), text.data() + text.size(), handle, 16);
    // A text that equals a former name counts even if it is mere content. That may cost a copy,
    // but spares knowing which groups hold names.
    if (isGone(handle) || (!text.empty() && !renamed_.empty() && renamed_.contains(text_.decode(text)))) return false;
  }
  // Vertices and attributes follow.
  while ((record.type == "INSERT" || record.type == "POLYLINE") && in.next() && isPart(in.type()))
    if (isGone(headOf(in.type(), in.items()).handle)) return false;
  return true;
}

void UnchangedDxf::readGroups(uint32_t object, const std::function<void(std::span<const DxfItem>)>& take) const {
  take(itemsOf(object));
}

bool UnchangedDxf::settle(std::span<const BufferedObject> objects) {
  const auto typeOf = [&](uint64_t handle) {
    const uint32_t object = find(handle);
    return object == none ? std::string_view() : records_[object].type;
  };
  const auto changeBlock = [&](uint64_t handle) {  // its preview image is outdated
    if (typeOf(handle) == "BLOCK_RECORD" && itemOf(itemsOf(find(handle)), 310)) change(handle);
  };
  for (const BufferedObject& object : objects) {
    if (!object.handle || isInFile(object.handle)) continue;
    changeBlock(object.owner);
    // Block records and tables don't list their contents in DXF, so they can stay.
    if (!isAmong(typeOf(object.owner), {"BLOCK_RECORD", "TABLE"})) change(object.owner);  // which lists its contents
  }
  constexpr int inLayout = 67;
  const uint64_t layout = uint64_t(drawing_.getPaperSpaceId().handle());
  for (uint32_t i = 0; i < records_.size(); ++i) {
    const Record& record = records_[i];
    if (!has(record.handle)) changeBlock(record.owner);
    // Only entities of the current layout need group 67, so those of a layout that has become current may lack it.
    const bool hasMoved = layout && record.owner == layout && !record.isInSpace && !isEdge(record.type);
    if (hasMoved && !itemOf(itemsOf(i), inLayout)) change(record.handle);
  }
  return UnchangedRecords::settle(objects, [](const BufferedObject&) { return true; });
}

// ---- Writing ----

// Appends the text of records, with the line ends of the new file.
void UnchangedDxf::copy(std::string_view records, DxfOutput& out) const {
  std::string& data = out.data();
  if (hasUsualEnds_) return void(data += records);
  // Splits at the line feed and ends each line with CR LF; a last line without a line feed gets
  // this end as well.
  for (size_t begin = 0, end; begin < records.size(); begin = end + 1) {
    end = std::min(records.find('\n', begin), records.size());
    data.append(records, begin, end - begin).append("\r\n");
  }
}

std::string_view UnchangedDxf::sectionNamed(std::string_view name) const {
  const auto at = std::ranges::find(otherSections_, name, [](const auto& section) { return section.first; });
  return at == otherSections_.end() ? std::string_view() : at->second;
}

// Header variables that the drawing doesn't support.
void UnchangedDxf::writeOtherVariables(DxfOutput& out) const {
  // Group 9 names a variable and the groups behind it are its value, so the decision holds until
  // the next group 9.
  bool isOther = false;
  for (const DxfItem& item : header_) {
    if (item.group == 9) {
      const OdString name = text_.decode(textOf(item)).substr(1);
      OdResBuf value;
      isOther = !drawing_.headerVar(variableOfHeader(name), value) && !isInSummary(name) &&
                !isAmong(textOf(item), {"$ACADVER", "$HANDSEED", "$HANDLING", "$CEPSNID", "$DIMUNIT", "$DIMFIT"});
    }
    if (isOther) writeItem(item, text_.decode(textOf(item)), out);
  }
}

// Writes the section with the modelling data of solids. `written`: its objects if nothing could be copied.
void UnchangedDxf::writeBodies(std::span<const BufferedObject* const> written, DxfOutput& out) const {
  const std::string_view section = sectionNamed(bodySection);
  DxfInput in(section);
  // Schemas are numbered by their place in the section, and records name theirs by this number.
  // -1: the one for solids hasn't been found.
  int64_t schema = -1, schemas = 0;
  for (size_t begin = 0, end; in.next() && in.type() != "ENDSEC"; begin = end) {
    end = in.nextPlace().at;
    const bool isSchema = in.type() == "ACDSSCHEMA";
    if (isSchema && textIn(in.items(), 1) == bodySchema) schema = schemas;
    schemas += isSchema;
    const DxfItem* solid = itemOf(in.items(), 320);
    // Leaves out the data of solids that were erased or are written anew. The rest is copied,
    // including data whose solid isn't among the records of the file.
    if (!solid || !isInFile(uint64_t(solid->integer)) || has(uint64_t(solid->integer)))
      copy(section.substr(begin, end - begin), out);
  }
  for (const BufferedObject* object : written) {
    const DxfItem* solid = itemOf(object->items, 320);
    // Data of copied solids is there already. A new schema is needed only if the file lacks the
    // one for solids; it then gets the next number, for example 2 behind two copied ones.
    if (solid ? has(uint64_t(solid->integer)) : object->type != "ACDSSCHEMA" || schema >= 0) continue;
    if (!solid) schema = schemas;
    std::vector<DxfItem> items(object->items.begin(), object->items.end());
    // Schemas and data records both begin with the number of the schema, which may differ from the
    // one the drawing chose.
    items.front().integer = schema;
    writeObject(object->type, items, out);
  }
  out.word(0, "ENDSEC");
}

// The text of the file without the section ENTITIES' entities for which `isLeftOut` returns true, and their parts.
std::string UnchangedDxf::fileWithout(const std::function<bool(uint64_t)>& isLeftOut) const {
  std::vector<const Record*> leftOut;
  // A part is judged by its holder, or a VERTEX could remain without its POLYLINE.
  for (const Record& record : records_)
    if (record.isInSpace && isLeftOut(isPart(record.type) ? record.owner : record.handle)) leftOut.push_back(&record);
  // records_ is sorted by handle, but the text has to be cut in the order of the file.
  std::ranges::sort(leftOut, {}, &Record::begin);
  std::string file;
  size_t begin = 0;
  for (const Record* record : leftOut) {
    file += textBetween(begin, record->begin);
    begin = record->end;
  }
  return file += textBetween(begin, file_.size());
}

// Whether the groups can be compared one by one with those that the object's class writes.
static bool canKeepValues(std::span<const DxfItem> items, const OriginalValues::IsFromFile& isFromFile) {
  return std::ranges::none_of(items, [&](const DxfItem& item) {
    const std::string_view text = textOf(item);
    return item.group == 101 ||                                              // an embedded object repeats group codes
           (item.group == 1000 && text.starts_with("ACAD_MTEXT_COLUMN")) ||  // one of several columns
           text.find("\\U+005C") != text.npos ||                             // an escaped backslash
           (item.kind == DxfItem::kHandle && item.integer && !isFromFile(uint64_t(item.integer)));
  });
}

// The reader may assign another block or style, for example if dimensions share a block.
static bool hasSameNames(const BufferedObject& before, std::span<const DxfItem> inFile) {
  constexpr int names[] = {2, 3, 6, 7, 8};
  return std::ranges::all_of(names, [&](int group) {
    const DxfItem *now = itemOf(before.items, group), *file = itemOf(inFile, group);
    return !now || !file || equalNoCase(fromUtf8(textOf(*now)), fromUtf8(textOf(*file)));
  });
}

// Brings values of the file back into objects that are written anew. The file is read into a
// second drawing and written from there, which shows what the groups look like without the changes
// made since. With these, the current groups and those of the file at hand, a change can be told
// from a mere difference in writing. Objects that fail one of the checks stay as the drawing wrote
// them.
void UnchangedDxf::restoreValues(std::span<BufferedObject> objects, const FileForm& form,
                                 OriginalValues& values) const {
  std::unordered_map<uint64_t, BufferedObject*> changed;
  std::unordered_set<uint64_t> needed, held;  // needed: entities with their parts
  for (BufferedObject& object : objects) {
    held.insert(object.handle);
    if (!isInFile(object.handle) || has(object.handle) || isEdge(object.type)) continue;
    // Scale representations must match their entity. Proxies keep all groups anyway, but may refer to another class
    // now.
    if (object.type.ends_with("CONTEXTDATA_CLASS") || object.type.starts_with("ACAD_PROXY_")) continue;
    changed.emplace(object.handle, &object);
    // For a part its holder has to be read as well, and fileWithout() decides by the holder.
    needed.insert(isPart(object.type) ? object.owner : object.handle);
  }
  if (changed.empty()) return;
  OdDbDatabase drawing(false);
  const std::string file = fileWithout([&](uint64_t entity) { return !needed.contains(entity); });
  DxfInput input(file);
  if (readDrawing(drawing, input).result) return;
  prepareForOthers(drawing, form.version, false);
  GroupBuffer groups;
  FileForm newFile = form;
  // The second drawing has to write all groups itself, so its form mustn't lead to the records to
  // be copied.
  newFile.unchanged = nullptr;
  writeObjects(drawing, groups, newFile);
  // A handle counts if its object is in the file and still among the written ones, so that a
  // restored reference doesn't lead nowhere.
  const OriginalValues::IsFromFile isFromFile = [&](uint64_t handle) {
    return held.contains(handle) && isInFile(handle);
  };
  for (const BufferedObject& before : groups.objects()) {
    const auto now = changed.find(before.handle);
    if (now == changed.end() || now->second->type != before.type) continue;
    std::vector<DxfItem> inFile = itemsOf(find(before.handle));
    if (!canKeepValues(inFile, isFromFile)) continue;
    // Leaves out common properties: these are fully supported, except for preview graphics, which are outdated.
    const auto isMarker = [](const DxfItem& item) { return item.group == 100; };
    const auto first = std::ranges::find_if(inFile, isMarker);
    if (first != inFile.end() && textOf(*first) == "AcDbEntity")
      inFile.erase(first, std::find_if(first + 1, inFile.end(), isMarker));
    values.keepTexts(inFile, text_, true);
    if (hasSameNames(before, inFile)) values.restore(*now->second, before, inFile, isFromFile);
  }
}

WrittenDrawing UnchangedDxf::write(const FileForm& form, bool withThumbnail, DxfOutput& out) {
  withThumbnail |= !sectionNamed("THUMBNAILIMAGE").empty();
  while (true) {
    GroupBuffer groups;
    const WrittenDrawing written = writeDrawing(drawing_, groups, form, withThumbnail);
    const std::vector<BufferedObject> all = groups.objects();
    std::vector<BufferedObject> objects;
    // Records that can't be copied after all may refer to derived objects.
    for (size_t before = SIZE_MAX; before != objects.size();) {
      // Each round starts from all objects again and leaves out the derived ones anew, since
      // settling may have changed what is needed. The rounds end when the number stays the same:
      // with 100, then 103, then 103 objects after the third.
      before = objects.size();
      objects = all;
      leaveOutDerived(objects);
      while (settle(objects)) continue;
    }
    // Starting over writes the drawing again from the beginning, with what was learnt about its
    // records.
    if (startOver(objects)) continue;
    OriginalValues values;
    restoreValues(objects, form, values);
    writeAll(objects, out);
    return written;
  }
}

void UnchangedDxf::writeAll(std::span<const BufferedObject> objects, DxfOutput& out) const {
  out.data().reserve(file_.size() + file_.size() / 4);
  std::map<uint64_t, std::vector<uint64_t>> others;  // by the block of entities; 0: other objects
  // These are copied although no written object stands for them, so a place has to be found:
  // columns go to their block, settings to the section OBJECTS.
  for (uint64_t handle : othersThanIn(objects)) {
    const Record& record = records_[find(handle)];
    if (!isTakenApart(record.type)) continue;  // block records in a file of the oldest version
    others[record.type == "MTEXT" ? record.owner : 0].push_back(handle);
  }
  const auto copyOthers = [&](uint64_t owner) {
    for (uint64_t handle : others[owner]) copy(record(handle), out);
    others.erase(owner);
  };
  std::set<std::string_view> written;
  std::vector<const BufferedObject*> bodies;
  std::string_view section;
  for (const BufferedObject& object : objects) {
    if (object.type == "SECTION") written.insert(section = textOf(object.items.front()));
    // If the file has this section too, the drawing's own objects for it are held back until EOF,
    // where writeBodies() merges both.
    if (section == bodySection && !sectionNamed(bodySection).empty()) {
      bodies.push_back(&object);
      if (object.type == "ENDSEC") section = {};
      continue;
    }
    if (object.type == "ENDSEC") {
      if (section == "HEADER") writeOtherVariables(out);
      if (section == "ENTITIES")
        for (OdDbObjectId space : {drawing_.getModelSpaceId(), drawing_.getPaperSpaceId()})
          if (space) copyOthers(uint64_t(space.handle()));
      if (section == "OBJECTS") copyOthers(0);
      section = {};
    }
    const bool isSpace =
        object.owner == drawing_.getModelSpaceId().handle() || object.owner == drawing_.getPaperSpaceId().handle();
    // Entities of the two spaces are in the section ENTITIES, so their columns follow there
    // instead of in the block.
    if (object.type == "ENDBLK" && !isSpace) copyOthers(object.owner);
    if (object.type == "EOF") {
      for (const auto& [name, text] : otherSections_) {
        if (name == bodySection)
          writeBodies(bodies, out);
        else if (!written.contains(name))
          copy(text, out);
      }
    }
    // Classes of the file are copied in one piece below, so they mustn't be written a second time.
    const bool isKnownClass =
        object.type == "CLASS" && std::ranges::find(classes_, fromUtf8(textIn(object.items, 1))) != classes_.end();
    if (has(object.handle))
      copy(record(object.handle), out);
    else if (!isKnownClass)
      writeObject(object.type, object.items, out);
    // The file's classes come before new ones and keep their order, since proxies refer to a class
    // by its place, see addRecord().
    if (object.type == "SECTION" && section == "CLASSES") copy(classRecords_, out);
  }
}
