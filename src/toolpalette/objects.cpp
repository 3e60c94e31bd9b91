#include "toolpalette/objects.h"

#include <algorithm>

#include "core/guid.h"
#include "toolpalette/scheme.h"

static constexpr int deepestNesting = 50;  // limit for nested categories, so that a saved file can be read again

static int levelOf(const YbTcCategory& category) {
  int level = 0;
  for (const YbTcCategory* over = category.parent(); over; over = over->parent()) ++level;
  return level;
}

static int levelsIn(const YbTcObject& object) {
  const auto* category = dynamic_cast<const YbTcCategory*>(&object);
  if (!category) return 0;
  int most = 0;
  for (const YbTcCategory* inner : category->itemsOf<YbTcCategory>())
    if (inner->parent() == category) most = std::max(most, levelsIn(*inner));
  return most + 1;
}

OdString withDoubledAmpersands(OdString name) {
  name.replace(L"&", L"&&");
  return name;
}
OdString withSingleAmpersands(OdString name) {
  name.replace(L"&&", L"&");
  return name;
}

OdString newObjectId() {
  const OdString id = newGuid();
  return id.mid(1, id.getLength() - 2).upper();
}

const XmlElement* ElementReader::next(std::wstring_view name) {
  size_t& passed = passed_[OdString(name)];
  for (; passed < element_.children.size(); ++passed)
    if (element_.children[passed].name == name) return &element_.children[passed++];
  return nullptr;
}

bool ElementReader::read(std::wstring_view name, OdString& value) {
  const XmlElement* child = next(name);
  if (child) value = child->text;
  return child;
}

bool ElementReader::read(std::wstring_view name, int& value) {
  OdString text;
  if (!read(name, text)) return false;
  value = int(std::clamp(std::wcstol(text.c_str(), nullptr, 10), long(INT32_MIN), long(INT32_MAX)));
  return true;
}

bool ElementReader::read(std::wstring_view name, double& value) {
  OdString text;
  if (!read(name, text)) return false;
  const double number = std::wcstod(text.c_str(), nullptr);
  value = std::isfinite(number) ? number : 0;
  return true;
}

void addValue(XmlElement& element, const wchar_t* name, const OdString& value) { element.add(name).text = value; }
void addValue(XmlElement& element, const wchar_t* name, int value) {
  addValue(element, name, formatText(L"%d", value));
}
void addValue(XmlElement& element, const wchar_t* name, double value) {
  addValue(element, name, formatText(L"%.17g", value));
}

// ---- YbTcObject ----

void YbTcObject::changed() const { scheme_.noteChange(); }

void YbTcObject::setName(const OdString& name) {
  name_ = name;
  changed();
}

void YbTcObject::setDescription(const OdString& text) {
  description_ = text;
  changed();
}

bool YbTcObject::copyFrom(const YbTcObject& other) {
  id_ = other.id_;
  name_ = other.name_;
  description_ = other.description_;
  changed();
  return true;
}

std::unique_ptr<YbTcObject> YbTcObject::clone(const YbTcObject& source, YbTcScheme& scheme, bool keepId) {
  std::unique_ptr<YbTcObject> copy = source.createNew(scheme);
  if (!copy->copyFrom(source)) return nullptr;
  if (!keepId) copy->newId();
  return copy;
}

void YbTcObject::writeXml(XmlElement& element) const {
  addValue(element, L"ID", id_);
  addValue(element, L"Name", withDoubledAmpersands(name_));
  addValue(element, L"Description", description_);
}

bool YbTcObject::readXml(ElementReader& element) {
  OdString id;
  if (!element.read(L"ID", id) || !element.read(L"Name", name_) || !element.read(L"Description", description_))
    return false;
  if (!id.empty()) id_ = id.upper();
  name_ = withSingleAmpersands(name_);
  return true;
}

// ---- YbTcCategory ----

YbTcObject* YbTcCategory::itemAt(int index) const {
  return index < 0 || index >= itemCount() ? nullptr : items_[size_t(index)].object;
}

int YbTcCategory::indexOf(const YbTcObject* item) const {
  const auto at = std::ranges::find(items_, item, &Item::object);
  return at == items_.end() ? -1 : int(at - items_.begin());
}

YbTcObject* YbTcCategory::findById(const OdString& id) const {
  for (const Item& item : items_) {
    if (item.object->id() == id) return item.object;
    const auto* inner = dynamic_cast<const YbTcCategory*>(item.object);
    if (YbTcObject* found = inner ? inner->findById(id) : nullptr) return found;
  }
  return nullptr;
}

bool YbTcCategory::containsItem(const YbTcObject* wanted) const {
  return std::ranges::any_of(items_, [&](const Item& item) {
    const auto* inner = dynamic_cast<const YbTcCategory*>(item.object);
    return item.object == wanted || (inner && inner->containsItem(wanted));
  });
}

bool YbTcCategory::insert(int index, Item item) {
  const int at = index < 0 ? itemCount() : std::min(index, itemCount());
  if (item.owned) item.object->parent_ = this;
  items_.insert(items_.begin() + at, std::move(item));
  changed();
  return true;
}

void YbTcCategory::newId() {
  YbTcObject::newId();
  for (const Item& item : items_)
    if (item.owned) item.owned->newId();
}

void YbTcCategory::renewRepeatedIds() {
  std::set<OdString> known;
  for (const Item& list : items_)
    if (const auto* inner = dynamic_cast<const YbTcCategory*>(list.object))
      for (const Item& item : inner->items_)
        while (item.owned && !known.insert(item.object->id()).second)
          item.object->id_ = inner->id() + item.object->id();
}

YbTcObject* YbTcCategory::insertItem(int index, std::unique_ptr<YbTcObject>&& item) {
  const bool isThere = item && std::ranges::any_of(items_, [&](const Item& i) { return i.object->id() == item->id(); });
  return isThere ? nullptr : insertNew(index, std::move(item));
}

YbTcObject* YbTcCategory::insertNew(int index, std::unique_ptr<YbTcObject>&& item) {
  if (!item || !canOwn(*item) || levelOf(*this) + levelsIn(*item) > deepestNesting) return nullptr;
  YbTcObject* object = item.get();
  insert(index, {object, std::move(item)});
  return object;
}

bool YbTcCategory::insertReference(int index, YbTcObject& item) {
  return canReference(item) && indexOf(&item) < 0 && insert(index, {&item, nullptr});
}

std::unique_ptr<YbTcObject> YbTcCategory::takeItem(const YbTcObject* item) {
  const int index = indexOf(item);
  if (index < 0) return nullptr;
  std::unique_ptr<YbTcObject> taken = std::move(items_[size_t(index)].owned);
  if (taken) taken->parent_ = nullptr;
  items_.erase(items_.begin() + index);
  if (active_ == item) active_ = nullptr;
  if (taken) scheme().forget(*taken);
  changed();
  return taken;
}

bool YbTcCategory::deleteItem(const YbTcObject* item) {
  const bool isThere = indexOf(item) >= 0;
  takeItem(item);
  return isThere;
}

void YbTcCategory::dropReferences(const YbTcObject* gone) {
  if (const int index = indexOf(gone); index >= 0 && !items_[size_t(index)].owned) takeItem(gone);
  for (YbTcCategory* inner : itemsOf<YbTcCategory>())
    if (inner->parent() == this) inner->dropReferences(gone);
}

bool YbTcCategory::moveTo(const YbTcObject* item, int index) {
  const int from = indexOf(item);
  if (from < 0 || index < 0 || index >= itemCount()) return false;
  Item moved = std::move(items_[size_t(from)]);
  items_.erase(items_.begin() + from);
  items_.insert(items_.begin() + index, std::move(moved));
  changed();
  return true;
}

void YbTcCategory::clear() {
  while (!items_.empty()) takeItem(items_.back().object);
}

void YbTcCategory::sortItems(bool byKind) {
  std::ranges::stable_sort(items_, [&](const Item& a, const Item& b) {
    const int kinds = byKind ? compareNoCase(a.object->xmlElementName(), b.object->xmlElementName()) : 0;
    return kinds ? kinds < 0 : compareForSorting(a.object->name(), b.object->name()) < 0;
  });
  changed();
}

void YbTcCategory::mergeFrom(const YbTcCategory& other, const std::set<OdString>& known) {
  std::map<OdString, YbTcObject*> own;
  for (const Item& item : items_) own.emplace(item.object->id(), item.object);
  for (const Item& item : other.items_) {
    const auto present = own.find(item.object->id());
    if (present == own.end()) {
      if (known.contains(item.object->id())) continue;  // it was deleted here
      if (canOwn(*item.object))
        insertNew(-1, clone(*item.object, scheme(), true));
      else if (YbTcObject* shown = importReference(*item.object))
        insertReference(-1, *shown);
    } else if (auto* inner = dynamic_cast<YbTcCategory*>(present->second); inner && inner->parent() == this) {
      inner->mergeFrom(static_cast<const YbTcCategory&>(*item.object), known);
    }
  }
}

bool YbTcCategory::setActiveChild(YbTcObject* item) {
  if (item == active_ || (item && indexOf(item) < 0)) return false;
  active_ = item;
  changed();
  return true;
}

bool YbTcCategory::copyFrom(const YbTcObject& other) {
  const auto* source = dynamic_cast<const YbTcCategory*>(&other);
  if (!source || !YbTcObject::copyFrom(other)) return false;
  clear();
  for (const Item& item : source->items_) {
    YbTcObject* copied = nullptr;
    if (canOwn(*item.object)) {
      copied = insertNew(-1, clone(*item.object, scheme(), true));
    } else {
      copied = &scheme() == &source->scheme() ? item.object : importReference(*item.object);
      if (!copied || !insertReference(-1, *copied)) continue;
    }
    if (item.object == source->active_) active_ = copied;
  }
  return true;
}

void YbTcCategory::writeXml(XmlElement& element) const {
  YbTcObject::writeXml(element);
  for (size_t i = 0; i < items_.size(); ++i) {
    const Item& item = items_[i];
    XmlElement& child = element.add(L"Item");
    child.set(L"TYPE", item.object->xmlElementName());
    child.set(item.owned ? L"CLSID" : L"REFID", item.owned ? OdString(item.object->classId()) : item.object->id());
    if (item.owned) item.object->writeXml(child);
    child.set(L"EOL", i + 1 == items_.size() ? L"TRUE" : L"FALSE");
  }
  addValue(element, L"ActiveChild", active_ ? active_->id() : OdString());
}

bool YbTcCategory::readXml(ElementReader& element) {
  if (!YbTcObject::readXml(element)) return false;
  clear();
  if (levelOf(*this) > deepestNesting) return false;
  std::set<OdString> known;
  while (const XmlElement* child = element.next(L"Item")) {
    if (const OdString* reference = child->find(L"REFID")) {
      YbTcObject* object = scheme().findById(reference->upper());
      if (!object || !canReference(*object)) return false;
      known.insert(object->id());
      insertReference(-1, *object);
    } else {
      std::unique_ptr<YbTcObject> object = scheme().createByClassId(child->get(L"CLSID"));
      if (!object || !canOwn(*object)) return false;
      object->parent_ = this;
      ElementReader inner(*child);
      if (!object->readXml(inner)) return false;
      if (known.insert(object->id()).second) insertNew(-1, std::move(object));
    }
    const OdString* last = child->find(L"EOL");
    if (!last) return false;
    if (equalNoCase(*last, L"TRUE")) break;
  }
  OdString active;
  element.read(L"ActiveChild", active);
  for (const Item& item : items_)
    if (!active.empty() && item.object->id() == active.upper()) active_ = item.object;
  return true;
}
