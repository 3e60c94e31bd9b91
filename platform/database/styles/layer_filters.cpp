/*
 * Parses and evaluates the expressions of layer filters, keeps the filters as a tree, and loads
 * and saves that tree below the layer table. A filter holds its expression as plain text, which is
 * parsed again for each layer that is tested. getFilters() builds a new tree with the two built-in
 * filters and lets StoredFilters::read() add the stored ones. The caller edits this copy, and
 * nothing is saved until it is passed to setFilters(), which writes the whole tree anew. Each
 * filter owns its nested filters, while parent_ only points back.
 */
#include "database/styles/layer_filters.h"

#include "core/cancellation.h"
#include "core/wildcards.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/styles/layer_record.h"

// ---- Expressions: NAME=="A*" AND COLOR!="1" OR OFF=="True". AND has precedence over OR; values
// may contain wildcards. ----

namespace {
OdString yesOrNo(bool value) { return value ? L"True" : L"False"; }

// Every value is returned as text, so that one wildcard match serves them all: colors as their
// index, lineweights as the number of the enum value, flags as "True" or "False".
const std::map<OdString, OdString (*)(const OdDbLayerTableRecord&), LessNoCase>& properties() {
  using Layer = OdDbLayerTableRecord;
  static const std::map<OdString, OdString (*)(const Layer&), LessNoCase> all = {
      {L"NAME", [](const Layer& l) { return l.getName(); }},
      {L"COLOR", [](const Layer& l) { return formatText(L"%d", l.color().colorIndex()); }},
      {L"LINETYPE",
       [](const Layer& l) {
         // A linetype that can't be opened counts as an empty name, and the comparison goes on
         // with that.
         auto linetype = open<OdDbSymbolTableRecord>(l.linetypeObjectId());
         return linetype ? linetype->getName() : OdString();
       }},
      {L"LINEWEIGHT", [](const Layer& l) { return formatText(L"%d", int(l.lineWeight())); }},
      {L"PLOTSTYLE", [](const Layer& l) { return l.plotStyleName(); }},
      {L"OFF", [](const Layer& l) { return yesOrNo(l.isOff()); }},
      {L"FROZEN", [](const Layer& l) { return yesOrNo(l.isFrozen()); }},
      {L"LOCKED", [](const Layer& l) { return yesOrNo(l.isLocked()); }},
      {L"PLOTTABLE", [](const Layer& l) { return yesOrNo(l.isPlottable()); }},
      {L"USED", [](const Layer& l) { return yesOrNo(l.isInUse()); }},
  };
  return all;
}

// One term of an expression. The list stays flat: startsAlternative marks a term that follows OR,
// so A AND B OR C has the flags false, false, true, which stand for the groups (A, B) and (C).
struct Comparison {
  OdString property, value;
  bool isEqual = true, startsAlternative = false;
};

// Parses an expression. No value if it is invalid. Unknown properties are accepted, as other programs have more.
std::optional<std::vector<Comparison>> comparisons(OdString text) {
  // Trimmed first, so that enclosing quotes really are the first and last characters. Without them
  // an expression begins with a property name, so a leading quote can't belong to a value.
  text.trim();
  // Expressions typed at the command line are enclosed in quotes.
  if (text.size() > 1 && text[0] == L'"' && text.back() == L'"')
    text = OdString(text.substr(1, text.size() - 2)).trim();
  std::vector<Comparison> all;
  size_t at = 0;
  const auto blanks = [&] {
    while (at < text.size() && std::iswspace(wint_t(text[at]))) ++at;
  };
  const auto word = [&] {
    const size_t start = at;
    while (at < text.size() && std::iswalpha(wint_t(text[at]))) ++at;
    return OdString(text.substr(start, at - start));
  };
  // Each round reads one comparison and the connective after it. For COLOR!="1" the value starts
  // at 8, its closing quote is at 9, and parsing goes on at 10.
  for (bool isAlternative = false;;) {
    blanks();
    Comparison next;
    next.startsAlternative = isAlternative;
    next.property = word();
    blanks();
    const OdString sign = text.mid(int(at), 2);
    // An empty text fails here, and so does one that ends with AND or OR, since another property
    // has to follow. A returned list therefore has at least one comparison.
    if (next.property.empty() || (sign != L"==" && sign != L"!=")) return std::nullopt;
    next.isEqual = sign == L"==";
    at += 2;
    blanks();
    const bool isQuoted = at < text.size() && text[at] == L'"';
    const size_t start = at + isQuoted;
    // An unquoted value ends at the next space or at the end of the text. As min() replaces npos
    // there, npos below can only mean that the closing quote is missing. An empty value is
    // accepted only in quotes.
    const size_t end = isQuoted ? text.find(L'"', start) : std::min(text.find(L' ', start), text.size());
    if (end == text.npos || (!isQuoted && end == start)) return std::nullopt;
    next.value = text.substr(start, end - start);
    all.push_back(next);
    at = end + isQuoted;
    blanks();
    if (at == text.size()) return all;
    const OdString connective = word();
    isAlternative = equalNoCase(connective, L"OR");
    if (!isAlternative && !equalNoCase(connective, L"AND")) return std::nullopt;
  }
}
}  // namespace

// Stricter than the parser, as unknown properties are refused here. Filters read from a file don't
// pass through this method and keep such expressions. On failure the former expression stays.
OdResult OdLyLayerFilter::setFilterExpression(const OdString& expression) {
  if (builtIn_) return eNotAllowedForThisEntry;
  const auto all = comparisons(expression);
  const auto isKnown = [](const Comparison& c) { return properties().contains(c.property); };
  if (!all || !std::ranges::all_of(*all, isKnown)) return eInvalidInput;
  expression_ = expression;
  return eOk;
}

// A filter with an invalid expression shows all layers.
bool OdLyLayerFilter::filter(OdDbObjectId id) const {
  throwIfCancelled();  // allows cancelling, as long patterns take time
  auto layer = open<OdDbLayerTableRecord>(id);
  const auto all = comparisons(expression_);
  // A layer that can't be opened never matches, whereas an invalid expression matches every layer
  // that can.
  if (!layer || !all) return bool(layer);
  bool matches = true;
  for (const Comparison& c : *all) {
    // At an OR the group before it is complete: if it matched, the result is known, otherwise the
    // next group starts afresh. With NAME=="A*" AND COLOR!="1" OR OFF=="True", a layer "B" that is
    // off fails the first group, is reset to true and matches by the second.
    if (c.startsAlternative && matches) return true;
    if (c.startsAlternative) matches = true;
    const auto property = properties().find(c.property);
    // A comparison with an unknown property counts as met, whichever sign it has.
    matches &= property == properties().end() || kvutWcMatchEx(property->second(*layer), c.value) == c.isEqual;
  }
  return matches;
}

// ---- The filter tree ----

OdResult OdLyLayerFilter::setName(const OdString& name) {
  // read() recognises the stored "All Used Layers" filter by its name, so the name of a built-in
  // filter must stay as it is.
  if (builtIn_) return eNotAllowedForThisEntry;
  if (name.empty()) return eInvalidInput;
  name_ = name;
  return eOk;
}

// The filter is moved from only on success. After an error the caller still owns it, which read()
// relies on.
OdResult OdLyLayerFilter::addNested(std::unique_ptr<OdLyLayerFilter>&& filter) {
  if (!filter || (isIdFilter() && !filter->isIdFilter())) return eInvalidInput;
  if (builtIn_ && parent_) return eNotAllowedForThisEntry;  // below "All Used Layers"
  filter->parent_ = this;
  nested_.push_back(std::move(filter));
  return eOk;
}

// Destroys the filter with everything nested in it, so pointers into that subtree, such as the
// current filter, must not be used afterwards. Only direct children are found.
OdResult OdLyLayerFilter::removeNested(OdLyLayerFilter* filter) {
  auto at = std::find_if(nested_.begin(), nested_.end(), [&](auto& nested) { return nested.get() == filter; });
  // Has to precede the use of `filter`: a null pointer or a filter from elsewhere ends here
  // without being dereferenced.
  if (at == nested_.end()) return eKeyNotFound;
  if (!filter->allowDelete()) return eNotAllowedForThisEntry;
  nested_.erase(at);
  return eOk;
}

// Copies the filter's own data without parent and nested filters. It is virtual, so that clone()
// gets a group from a group.
std::unique_ptr<OdLyLayerFilter> OdLyLayerFilter::cloneOne() const {
  auto copy = std::make_unique<OdLyLayerFilter>();
  copy->name_ = name_;
  copy->expression_ = expression_;
  copy->builtIn_ = builtIn_;
  copy->unknown_ = unknown_;
  return copy;
}

std::unique_ptr<OdLyLayerFilter> OdLyLayerFilter::clone() const {
  auto copy = cloneOne();
  for (const auto& nested : nested_) {
    copy->nested_.push_back(nested->clone());
    // The address stays valid when the unique_ptr is returned, as only the ownership moves. The
    // topmost copy has no parent.
    copy->nested_.back()->parent_ = copy.get();
  }
  return copy;
}

OdResult OdLyLayerGroup::addLayerId(OdDbObjectId id) {
  if (!open<OdDbLayerTableRecord>(id)) return eNullObjectId;
  if (layers_.contains(id)) return eAlreadyInDb;
  layers_.push_back(id);
  return eOk;
}
OdResult OdLyLayerGroup::removeLayerId(OdDbObjectId id) { return layers_.remove(id) ? eOk : eKeyNotFound; }

std::unique_ptr<OdLyLayerFilter> OdLyLayerGroup::cloneOne() const {
  auto copy = std::make_unique<OdLyLayerGroup>();
  copy->name_ = name_;
  copy->layers_ = layers_;
  copy->unknown_ = unknown_;
  return copy;
}

// ---- Storage: a dictionary of xrecords on the layer table; nested filters are in a dictionary on
// their parent's record ----

static constexpr const wchar_t* filterKey = L"ACLYDICTIONARY";
static constexpr const wchar_t* usedLayers = L"All Used Layers";
enum Group { kKind = 1, kVersion = 90, kIsCurrent = 290, kName = 300, kExpression = 301, kLayer = 330 };

OdLyLayerFilterManager odlyGetLayerFilterManager(OdDbDatabase* database) { return OdLyLayerFilterManager(database); }

struct StoredFilters {
  // In a damaged file a record may be nested in itself, or occur several times.
  static constexpr int deepest = 32;

  // Reads the records below `holder`, then recursively those below each record. `current` changes
  // only if a record is marked as current, so the caller has to set a default before.
  static void read(const OdDbObject& holder, OdLyLayerFilter& parent, OdLyLayerFilter*& current,
                   std::set<OdDbObjectId>& known, int depth = 0) {
    const auto extension = open<OdDbDictionary>(holder.extensionDictionary());
    const auto records = open<OdDbDictionary>(extension ? extension->getAt(filterKey) : OdDbObjectId());
    // Depth 0 is the dictionary on the layer table itself, so up to 33 levels are read.
    if (!records || depth > deepest) return;
    for (const auto& entry : records->entries()) {
      const auto record = open<OdDbXrecord>(entry.id);
      std::unique_ptr<OdLyLayerFilter> filter = record ? one(record->rbChain()) : nullptr;
      // Recorded before the recursion below, so a record that is nested in itself is known when it
      // is met again.
      if (!record || !known.insert(entry.id).second) continue;
      const bool isBuiltIn = filter && !parent.parent() && filter->name() == usedLayers;  // exists already
      // The used layers filter has to be the first one below the root, where getFilters() puts it
      // before reading. The filter made from the record is dropped, and the record only serves to
      // mark the existing one as current.
      OdLyLayerFilter* added = isBuiltIn ? parent.getNestedFilters().front().get() : filter.get();
      // Also fails if one() didn't recognise the kind and returned null, or for an expression
      // filter below a group. The raw data is then kept, and write() puts it back.
      if (!isBuiltIn && parent.addNested(std::move(filter)) != eOk) {
        parent.unknown_.push_back(record->rbChain());
        continue;
      }
      for (const OdResBuf& item : record->rbChain()) {
        if (item.type == kIsCurrent && item.integer()) current = added;
      }
      read(*record, *added, current, known, depth + 1);
    }
  }

  // Counterpart of read(): replaces the dictionary below `holder`, then calls itself with each new
  // record as the holder of the next level.
  static void write(OdDbObject& holder, const OdLyLayerFilter& parent, const OdLyLayerFilter* current) {
    const auto& nested = parent.getNestedFilters();
    // Built-in filters always exist, so they are only stored if they are current.
    const auto isStored = [&](auto& filter) { return filter->allowDelete() || filter.get() == current; };
    const bool isNeeded = !parent.unknown_.empty() || std::any_of(nested.begin(), nested.end(), isStored);
    if (isNeeded) holder.createExtensionDictionary();
    auto extension = open<OdDbDictionary>(holder.extensionDictionary(), OdDb::kForWrite);
    if (!extension) return;
    // With nothing left to store, an earlier dictionary has to go, or the removed filters would
    // come back at the next read.
    if (!isNeeded) return void(extension->eraseAt(filterKey));
    auto records = extension->setAt(filterKey, std::make_unique<OdDbDictionary>());
    extension.close();
    for (const OdResBufList& data : parent.unknown_)
      records->setAt(L"*", std::make_unique<OdDbXrecord>())->setFromRbChain(data);
    for (const auto& filter : nested) {
      if (!isStored(filter)) continue;
      auto record = records->setAt(L"*", std::make_unique<OdDbXrecord>());
      OdResBufList data;
      // May stand before the kind, as read() looks for this item itself. If the root is current,
      // no record gets the mark, and getFilters() falls back to the root.
      if (filter.get() == current) data.push_back({kIsCurrent, 1});
      data.push_back({kKind, filter->isIdFilter() ? L"AcLyLayerGroup" : L"AcLyLayerFilter"});
      data.push_back({kVersion, 1});
      data.push_back({kName, filter->name()});
      if (filter->isIdFilter()) {
        for (OdDbObjectId id : static_cast<const OdLyLayerGroup&>(*filter).layerIds()) {
          data.push_back(idGroup(kLayer, id));
        }
      } else {
        data.push_back({kExpression, filter->filterExpression()});
      }
      record->setFromRbChain(std::move(data));
      write(*record, *filter, current);
    }
  }

 private:
  // Makes a filter from the data of a record, or returns null if no known kind occurs in it.
  static std::unique_ptr<OdLyLayerFilter> one(const OdResBufList& data) {
    std::unique_ptr<OdLyLayerFilter> filter;
    for (const OdResBuf& item : data) {
      if (item.type == kKind && item.text() == L"AcLyLayerGroup") filter = std::make_unique<OdLyLayerGroup>();
      if (item.type == kKind && item.text() == L"AcLyLayerFilter") filter = std::make_unique<OdLyLayerFilter>();
      // Items before the kind are skipped, so write() must put the kind before name, expression
      // and layers.
      if (!filter) continue;
      if (item.type == kName) filter->name_ = item.text();
      if (item.type == kExpression) filter->expression_ = item.text();
      const OdDbObjectId layer = item.type == kLayer && filter->isIdFilter() ? idOf(item) : OdDbObjectId();
      // The result is ignored on purpose: duplicates and ids that don't open as a layer are left
      // out of the group, and the rest is still read.
      if (layer.isResident()) static_cast<OdLyLayerGroup&>(*filter).addLayerId(layer);
    }
    return filter;
  }
};

OdResult OdLyLayerFilterManager::getFilters(std::unique_ptr<OdLyLayerFilter>& root, OdLyLayerFilter*& current) const {
  if (!database_) return eNoDatabase;
  root = std::make_unique<OdLyLayerFilter>();
  root->name_ = L"All";
  root->builtIn_ = true;
  auto used = std::make_unique<OdLyLayerFilter>();
  used->name_ = usedLayers;
  used->expression_ = L"USED==\"True\"";
  used->builtIn_ = true;
  // Must come before read(), which expects this filter at the front of the root's list.
  root->addNested(std::move(used));
  current = root.get();
  std::set<OdDbObjectId> known;
  StoredFilters::read(*database_->getLayerTable(), *root, current, known);
  return eOk;
}

// `current` is compared by address, so it must point into this very tree and not into a clone of
// it. The root's own name and expression aren't stored.
OdResult OdLyLayerFilterManager::setFilters(const OdLyLayerFilter& root, const OdLyLayerFilter* current) {
  if (!database_) return eNoDatabase;
  StoredFilters::write(*database_->getLayerTable(OdDb::kForWrite), root, current);
  return eOk;
}
