#include "objects/object_property.h"

#include <charconv>
#include <deque>
#include <set>

#include "annotation/annotative.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/path.h"
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/symbol_tables.h"
#include "editor/coordinates.h"
#include "entities/plane_image.h"
#include "entities/vertex.h"
#include "objects/object_access.h"
#include "objects/visual_style_names.h"
#include "tables/cell_style_names.h"
#include "tables/selected_cells.h"

// ---- The table ----

class ObjectProperties {
 public:
  static ObjectProperties& instance() {
    // Never destroyed, because other modules may outlive static objects.
    static ObjectProperties& all = *new ObjectProperties;
    return all;
  }
  struct Bound {
    OdRxClass* (*type)();
    const wchar_t* name;
    ObjectProperty::Access access;
  };
  std::deque<Bound> bound;

  struct ClassRows {
    OdString kindName;
    std::vector<std::unique_ptr<ObjectProperty>> own;
    std::vector<const ObjectProperty*> all;
    bool complete = false;
  };

  ClassRows& rows(const OdRxClass* type) {
    if (classes_.empty()) load();
    ClassRows& found = classes_[type];
    if (!std::exchange(found.complete, true)) complete(type, found);
    return found;
  }

  std::vector<OdString> kindNames() {
    if (classes_.empty()) load();
    std::set<OdString> names;
    for (const auto& [type, rows] : classes_) {
      const bool isPart = type->isDerivedFrom(OdDbAttribute::desc()) || type->isDerivedFrom(OdDbVertex::desc());
      if (type->isDerivedFrom(OdDbEntity::desc()) && !type->dxfName().empty() && !isPart && !rows.kindName.empty()) {
        names.insert(rows.kindName);
      }
    }
    return {names.begin(), names.end()};
  }

 private:
  void load();
  void complete(const OdRxClass* type, ClassRows& rows);

  std::map<const OdRxClass*, ClassRows> classes_;
};

void addPropertyAccess(OdRxClass* (*type)(), const wchar_t* name, ObjectProperty::Access access) {
  ObjectProperties::instance().bound.push_back({type, name, std::move(access)});
}

OdGePoint3d placeInPlane(double x, double y, const OdGePoint3d& before, const OdGeVector3d& normal) {
  const OdGePoint3d place = kvdbUcs2Wcs(OdGePoint3d(x, y, kvdbWcs2Ucs(before).z));
  const OdGeVector3d up = kvdbUcs2Wcs(OdGeVector3d::kZAxis);
  const double slope = up.dotProduct(normal), off = (place - before).dotProduct(normal);
  return std::abs(slope) > 1e-6 ? place - up * (off / slope) : place - normal * off;
}

// Direction of the UCS X axis within the object's plane. If the UCS is tilted, that of the X axis it would have in this
// plane.
static double startOfAngles(const OdDbObject& object) {
  const auto* entity = castTo<OdDbEntity>(&object);
  if (!entity || kvedGetCurrentUCS() == OdGeMatrix3d::kIdentity) return 0;
  const OdGeVector3d normal = entity->normal();
  return ecsAngle(kvdbUcs2Wcs(ecsDirection(0, kvdbWcs2Ucs(normal))), normal);
}

static PropertyKind kindNamed(std::wstring_view name) {
  static const wchar_t* const names[] = {L"text",        L"whole",      L"number",         L"view scale", L"distance",
                                         L"area",        L"angle",      L"included angle", L"yes-no",     L"choice",
                                         L"name",        L"colour",     L"colour number",  L"layer",      L"linetype",
                                         L"lineweight",  L"plot style", L"material",       L"hyperlink",  L"arrowhead",
                                         L"lamp colour", L"point",      L"vector",         L"vertices"};
  for (size_t i = 0; i < std::size(names); ++i) {
    if (name == names[i]) return PropertyKind(i);
  }
  return PropertyKind::kText;
}

static std::vector<OdString> parts(const OdString& text, std::wstring_view separator) {
  std::vector<OdString> found;
  for (size_t start = 0; start <= text.size() && !text.empty();) {
    const size_t end = std::min(text.find(separator, start), text.size());
    found.push_back(OdString(text.substr(start, end - start)).trim());
    start = end + separator.size();
  }
  return found;
}

// Removes the number of the translation: "30004:…" is text 30004, followed by the built-in English text.
static OdString english(const OdString& text) {
  const size_t colon = text.find(L':');
  const bool isNumbered = colon && colon != text.npos && text.find_first_not_of(L"0123456789") == colon;
  return isNumbered ? OdString(text.substr(colon + 1)) : text;
}
static OdString translated(const OdString& text) {
  const OdString own = english(text);
  return own == text ? text : LoadString(int(std::wcstol(text.c_str(), nullptr, 10)), own.c_str());
}

// The description of text n has the number n + 200, except for the fill colour of dimensions.
constexpr int fillColor = 23579;
static OdString descriptionOf(const OdString& text, const OdString& kindName) {
  const int number = text.find(L':') == text.npos ? 0 : int(std::wcstol(text.c_str(), nullptr, 10));
  const int own = number >= 30000 && number < 30200 ? number + 200 : number == fillColor ? fillColor + 20 : 0;
  const OdString description = own ? OdString(LoadString(own)) : OdString();
  return description.find(L"%s") == description.npos ? description : formatText(description.c_str(), kindName.lower());
}

void ObjectProperties::load() {
  std::string bytes;
  readFile(visiblePath(resourceFolder() + "/object-properties.tsv"), bytes);
  std::map<std::pair<const OdRxClass*, OdString>, const Bound*> accesses;
  for (const Bound& one : bound) accesses[{one.type(), one.name}] = &one;
  for (const OdString& line : parts(fromUtf8(bytes), L"\n")) {
    if (line.empty() || line.starts_with(L"class\t")) continue;  // the header row
    std::vector<OdString> field;
    for (size_t start = 0; start <= line.size();) {
      const size_t end = std::min(line.find(L'\t', start), line.size());
      field.emplace_back(line.substr(start, end - start));
      start = end + 1;
    }
    field.resize(8);
    OdString className = field[0];
    if (className.starts_with(L"Od")) className = L"Ac" + className.mid(2);
    const OdRxClass* type = OdRxClass::find(className);
    if (!type) throw std::logic_error("object-properties.tsv names the unknown class " + utf8(field[0]));
    ClassRows& rows = classes_[type];
    const bool isKindName = field[2] == L"KindName";
    if (isKindName) rows.kindName = field[3];
    const auto access = accesses.find({type, field[2]});
    if (access == accesses.end() && isKindName) continue;
    if (access == accesses.end())
      throw std::logic_error("Nothing reads the property " + utf8(field[0] + L"::" + field[2]));
    auto property = std::make_unique<ObjectProperty>();
    property->id_ = int(std::wcstol(field[1].c_str(), nullptr, 10));
    property->name_ = field[2];
    property->shown_ = translated(field[3]);
    property->english_ = {english(field[3])};
    property->description_ = descriptionOf(field[3], rows.kindName);
    property->category_ = int(std::wcstol(field[4].c_str(), nullptr, 10));
    constexpr std::wstring_view inPlane = L" in plane";
    property->isInPlane_ = field[5].ends_with(inPlane);
    property->kind_ = kindNamed(field[5].substr(0, field[5].size() - (property->isInPlane_ ? inPlane.size() : 0)));
    property->weight_ = int(std::wcstol(field[7].c_str(), nullptr, 10));
    const std::vector<OdString> translations = parts(translated(field[6]), L";");
    for (const OdString& choice : parts(field[6], L";")) {
      const size_t sign = choice.rfind(L'=');
      property->english_.push_back(choice);
      const OdString& shown = translations[property->choices_.size()];
      property->choices_.push_back(translatedCaption(shown.substr(0, shown.rfind(L'='))));
      if (sign != choice.npos) property->choiceValues_.push_back(choice.substr(sign + 1));
      if (property->kind_ == PropertyKind::kVertices)
        property->coordinates_ += choice.ends_with(L" X") || choice.ends_with(L" Y") || choice.ends_with(L" Z");
    }
    if (property->isPointLike()) {
      for (const wchar_t* axis : {L" X", L" Y", L" Z"}) {
        property->choices_.push_back(property->shown_ + axis);
        property->english_.push_back(property->english_[0] + axis);
      }
      property->coordinates_ = 3;
    }
    property->access_ = access->second->access;
    rows.own.push_back(std::move(property));
  }
}

void ObjectProperties::complete(const OdRxClass* type, ClassRows& rows) {
  if (type->parent()) {
    const ClassRows& inherited = this->rows(type->parent());
    rows.all = inherited.all;
    if (rows.kindName.empty()) rows.kindName = inherited.kindName;
  }
  if (type == OdDbTable::desc()) {  // hide the properties of the table's internal block
    std::erase_if(rows.all, [&](const ObjectProperty* other) {
      const auto& ofBlocks = this->rows(OdDbBlockReference::desc()).own;
      const bool isOfBlock = std::ranges::any_of(ofBlocks, [&](const auto& own) { return own.get() == other; });
      return isOfBlock && other->name() != L"InsertionPoint" && other->name() != L"Rotation";
    });
  }
  for (const auto& own : rows.own) {
    std::erase_if(rows.all, [&](const ObjectProperty* other) { return other->name() == own->name(); });
    rows.all.push_back(own.get());
  }
  std::stable_sort(rows.all.begin(), rows.all.end(), [](const ObjectProperty* a, const ObjectProperty* b) {
    return a->GetPropertyWeight() < b->GetPropertyWeight();
  });
}

const std::vector<const ObjectProperty*>& propertiesOf(const OdRxClass* type) {
  return ObjectProperties::instance().rows(type).all;
}

const ObjectProperty* findProperty(const OdRxClass* type, std::wstring_view name) {
  for (const ObjectProperty* property : propertiesOf(type)) {
    if (equalNoCase(property->name(), name)) return property;
  }
  return nullptr;
}

const ObjectProperty* findProperty(const OdRxClass* type, int id) {
  for (const ObjectProperty* property : propertiesOf(type)) {
    if (property->id() == id) return property;
  }
  return nullptr;
}

OdString kindNameOf(const OdRxClass* type) { return ObjectProperties::instance().rows(type).kindName; }
OdString kindNameOf(const OdDbObject& object) {
  if (const auto* reference = castTo<OdDbBlockReference>(&object)) {
    const auto block = open<OdDbBlockTableRecord>(reference->blockTableRecord());
    if (block && block->isFromExternalReference()) return L"External reference";
  }
  return kindNameOf(object.isA());
}

std::vector<OdString> kindNames() { return ObjectProperties::instance().kindNames(); }

// ---- One property ----

bool ObjectProperty::isEnabled(OdDbObjectId id) const {
  PropertyValue value;
  const auto object = open<OdDbObject>(id);
  return object && getValue(object.get(), value);
}

bool ObjectProperty::isEditable(const OdDbObject& object) const {
  return !isReadOnly() && (!access_.editable || access_.editable(object));
}

bool ObjectProperty::getValue(const OdDbObject* object, PropertyValue& value) const {
  if (!object) return false;
  if (kind_ == PropertyKind::kVertices) return vertexCount(*object) > 0;
  if (!access_.get(*object, value)) return false;
  if (const OdGePoint3d* point = std::get_if<OdGePoint3d>(&value)) {
    value = kind_ == PropertyKind::kPoint ? kvdbWcs2Ucs(*point) : kvdbWcs2Ucs(point->asVector()).asPoint();
  }
  double* angle = isInPlane_ ? std::get_if<double>(&value) : nullptr;
  if (const double start = angle ? startOfAngles(*object) : 0) {
    *angle = reduceAngle(*angle - start);
    if (Oda2PI - *angle < 1e-9) *angle = 0;
  }
  if (kind_ == PropertyKind::kChoice) {
    const int* number = std::get_if<int>(&value);
    const OdString held = number ? formatText(L"%d", *number) : std::get<OdString>(value);
    const auto at = std::find_if(choiceValues_.begin(), choiceValues_.end(),
                                 [&](const OdString& one) { return equalNoCase(one, held); });
    if (at == choiceValues_.end()) {
      value = std::monostate();
      return true;
    }
    value = int(at - choiceValues_.begin());
  }
  return true;
}

// Numbers are shown with up to 8 decimals.
static bool isSame(const PropertyValue& a, const PropertyValue& b) {
  const auto isNear = [](double one, double other) {
    return std::abs(one - other) <= std::min(1e-8, 1e-6 * std::abs(one));
  };
  const auto *point = std::get_if<OdGePoint3d>(&a), *again = std::get_if<OdGePoint3d>(&b);
  if (point && again) return isNear(point->x, again->x) && isNear(point->y, again->y) && isNear(point->z, again->z);
  const auto *number = std::get_if<double>(&a), *typed = std::get_if<double>(&b);
  return number && typed ? isNear(*number, *typed) : a == b;
}

OdResult ObjectProperty::change(OdDbObject& object, const PropertyValue& value) const {
  if (!isEditable(object) || !access_.set) return eNotApplicable;
  // The same value again must not become an override.
  if (PropertyValue before; getValue(&object, before) && isSame(before, value)) return eOk;
  const bool isOfRecord =
      kind_ == PropertyKind::kName || kind_ == PropertyKind::kLayer || kind_ == PropertyKind::kLinetype;
  const OdString* name = isOfRecord ? std::get_if<OdString>(&value) : nullptr;
  if (name && object.database() && referenceBehind(*object.database(), *name))
    return eInvalidInput;  // it belongs to an external reference
  if (const OdGePoint3d* point = std::get_if<OdGePoint3d>(&value)) {
    return access_.set(object,
                       kind_ == PropertyKind::kPoint ? kvdbUcs2Wcs(*point) : kvdbUcs2Wcs(point->asVector()).asPoint());
  }
  const double* angle = isInPlane_ ? std::get_if<double>(&value) : nullptr;
  if (const double start = angle ? startOfAngles(object) : 0) return access_.set(object, reduceAngle(*angle + start));
  if (kind_ != PropertyKind::kChoice) return access_.set(object, value);
  // A value that isn't among the choices.
  if (std::holds_alternative<OdString>(value)) return access_.set(object, value);
  const int* place = std::get_if<int>(&value);
  if (!place || *place < 0 || size_t(*place) >= choiceValues_.size()) return eOutOfRange;
  const OdString& chosen = choiceValues_[size_t(*place)];
  const bool isNumber = chosen.find_first_not_of(L"-0123456789") == chosen.npos;
  return access_.set(object,
                     isNumber ? PropertyValue(int(std::wcstol(chosen.c_str(), nullptr, 10))) : PropertyValue(chosen));
}

std::vector<OdString> ObjectProperty::valueNames() const {
  if (kind_ == PropertyKind::kYesNo && choices_.empty()) return yesAndNo();
  const bool hasNames =
      kind_ == PropertyKind::kChoice || kind_ == PropertyKind::kYesNo || kind_ == PropertyKind::kColor;
  return hasNames ? choices_ : std::vector<OdString>();
}

std::vector<OdString> ObjectProperty::namesIn(const OdDbDatabase& drawing) const {
  if (kind_ != PropertyKind::kName || choices_.empty()) return {};
  std::vector<OdString> names;
  const OdString& what = choices_.front();
  if (what == L"annotation scales" || what == L"viewport scales") {
    if (what == L"viewport scales") names = {translatedCaption(scaledToFit), translatedCaption(scaledFreely)};
    for (const OdDbAnnotationScale& scale : getDatabaseScaleList(&drawing)) names.push_back(scale.getName());
    return names;
  }
  if (what == L"visual styles") {
    for (const ShownVisualStyle& style : shownVisualStyles(drawing)) names.push_back(style.shownName);
    return names;
  }
  if (what == L"cell styles of the table style") {
    const auto table = open<OdDbTable>(tableOfSelectedCells());
    const auto style = open<OdDbTableStyle>(table ? table->tableStyle() : OdDbObjectId());
    for (const TableCellStyle& one : style ? style->cellStyles() : std::vector<TableCellStyle>())
      names.push_back(shownCellStyle(one.name));
    return names;
  }
  if (what == L"text styles" || what == L"dimension styles") {
    const auto table =
        open<OdDbSymbolTable>(what == L"text styles" ? drawing.getTextStyleTableId() : drawing.getDimStyleTableId());
    for (OdDbObjectId id : table->newIterator()) {
      if (const OdString name = nameOfObject(id); !name.empty()) names.push_back(name);  // shape files are unnamed
    }
  } else {
    const wchar_t* const key = what == L"multiline styles"     ? L"ACAD_MLINESTYLE"
                               : what == L"multileader styles" ? L"ACAD_MLEADERSTYLE"
                                                               : L"ACAD_TABLESTYLE";
    const auto root = open<OdDbDictionary>(drawing.getNamedObjectsDictionaryId());
    if (const auto dictionary = open<OdDbDictionary>(root->getAt(key))) {
      for (const auto& [name, id] : dictionary->entries()) names.push_back(name);
    }
  }
  std::sort(names.begin(), names.end(), SortsBefore());
  return names;
}

// ---- Vertices: the first two or three numbers are coordinates ----

std::vector<double> ObjectProperty::vertexAt(const OdDbObject& object, int index) const {
  return access_.vertex(object, index);
}

OdResult ObjectProperty::changeVertex(OdDbObject& object, int index, size_t element, double value) const {
  if (!isEditable(object) || !access_.setVertex) return eNotApplicable;
  std::vector<double> numbers = access_.vertex(object, index);
  if (element >= numbers.size()) return eInvalidIndex;
  numbers[element] = value;
  return access_.setVertex(object, index, numbers);
}
