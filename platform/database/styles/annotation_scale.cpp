#include "database/styles/annotation_scale.h"

#include "core/units.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/entity_lists.h"
#include "database/insertion_units.h"
#include "database/stored_values.h"
#include "database/upcalls.h"

ODRX_DEFINE(OdDbScale, OdDbObject, L"SCALE")

void showCurrentScale(OdDbDatabase& drawing) {
  if (!drawing.state().log.isRecording()) return;
  const bool isInModel = drawing.currentSpaceId() == drawing.getModelSpaceId();
  const auto scale = isInModel ? drawing.cannoscale() : modelScale(drawing);
  if (scale) showModelSpaceAt(drawing, scale->uniqueIdentifier());
}

bool hasStoredScaleList(const OdDbDatabase& drawing) { return !knownFile(drawing).lacksScales; }

void OdDbScale::setScaleName(const OdString& name) { change(name_, name); }
void OdDbScale::setPaperUnits(double units) { change(paperUnits_, units); }
void OdDbScale::setDrawingUnits(double units) { change(drawingUnits_, units); }

OdDbAnnotationScale::OdDbAnnotationScale(const OdDbScale& scale)
    : name_(scale.scaleName()),
      paperUnits_(scale.paperUnits()),
      drawingUnits_(scale.drawingUnits()),
      id_(scale.objectId()) {}

OdResult OdDbAnnotationScale::getScale(double& factor) const {
  constexpr double largest = 1e9;  // up to this factor, sizes and positions can be converted back without loss
  const double ratio = paperUnits_ > 0 && drawingUnits_ > 0 ? paperUnits_ / drawingUnits_ : 0;
  if (!(ratio >= 1 / largest && ratio <= largest)) return eInvalidInput;
  factor = ratio;
  return eOk;
}

// The ratio that a name such as "1:50" or 1/4" = 1'-0" states, as paper and drawing units. Zeros if there is none.
static std::pair<double, double> ratioOf(const OdString& name) {
  double paper = 0, drawing = 0;
  int length = 0;
  if (std::swscanf(name.c_str(), L"%lf:%lf%n", &paper, &drawing, &length) == 2 && size_t(length) == name.size())
    return {paper, drawing};
  const size_t equals = name.find(L'=');
  const auto read = [](const OdString& text, double& inches) {
    return kvdbDisToF(text, kArchitectural, inches) == RTNORM && inches > 0;
  };
  if (equals == name.npos || !read(OdString(name.substr(0, equals)).trim(), paper) ||
      !read(OdString(name.substr(equals + 1)).trim(), drawing))
    return {};
  return {1, drawing / paper};
}

bool OdDbAnnotationScale::changeFullSize(double from, double to) {
  const auto [paper, drawing] = ratioOf(name_);
  double factor = 0;
  if (from == to || !(paper > 0 && drawing > 0 && paper != drawing) || getScale(factor) ||
      std::abs(factor * drawing / (paper * from) - 1) > 1e-6)
    return false;
  paperUnits_ = paper * to;
  drawingUnits_ = drawing;
  return true;
}

// Whether a ratio is right in some drawing unit: in metres, "1:50" means 20 mm per unit.
static bool isInSomeUnit(double ratio, double factor) {
  for (int unit = OdDb::kUnitsUndefined; unit <= OdDb::kUnitsParsecs; ++unit)
    for (const auto paper : {OdDb::kUnitsMillimeters, OdDb::kUnitsInches})
      if (std::abs(ratio * oddbGetUnitsConversion(OdDb::UnitsValue(unit), paper) / factor - 1) < 1e-6) return true;
  return false;
}
// The name is accepted if it contains a correct ratio: "M 1 : 50", "1:50 (A1), 1:100 (A3)", "1:2,5", "1:5 000".
OdString OdDbAnnotationScale::trueName() const {
  double factor;
  if (getScale(factor)) return name_;
  bool hasRatio = false;
  for (size_t colon = name_.find(L':'); colon != name_.npos; colon = name_.find(L':', colon + 1)) {
    const OdString before = OdString(name_.substr(0, colon)).trim();
    OdString after = OdString(name_.substr(colon + 1)).trim();
    OdString digits = after.substr(0, after.find_first_not_of(L"0123456789., "));
    std::ranges::replace(after, L',', L'.');
    std::erase_if(digits, [](wchar_t c) { return !std::iswdigit(c); });
    const double paper = std::wcstod(before.c_str() + before.find_last_not_of(L"0123456789.") + 1, nullptr);
    for (const OdString& text : {after, digits}) {
      const double drawing = std::wcstod(text.c_str(), nullptr);
      if (!(paper > 0 && drawing > 0)) continue;
      if (isInSomeUnit(paper / drawing, factor)) return name_;
      hasRatio = true;
    }
  }
  return hasRatio ? formatText(L"%g:%g", paperUnits_, drawingUnits_) : name_;
}

std::vector<OdDbAnnotationScale> OdDbObjectContextCollection::contexts() const {
  std::vector<OdDbAnnotationScale> all;
  auto scales = database_->getScaleListDictionary();
  if (!scales) return all;
  for (const auto& [key, id] : scales->entries()) {
    if (auto scale = open<OdDbScale>(id)) all.emplace_back(*scale);
  }
  return all;
}

std::unique_ptr<OdDbAnnotationScale> OdDbObjectContextCollection::getContext(const OdString& name) const {
  for (const OdDbAnnotationScale& scale : contexts()) {
    if (scale.getName() == name) return std::make_unique<OdDbAnnotationScale>(scale);
  }
  return nullptr;
}

// Keys "A0" … "A9", "B0" …, which sort in list order.
static OdString keyAt(int place) {
  return OdString(size_t(place / 260), L'Z') + formatText(L"%c%d", wchar_t(L'A' + place / 10 % 26), place % 10);
}
OdString freeScaleKey(const OdDbDictionary& scales) {
  int taken = -1, free = 0;  // binary search, as some drawings have thousands
  while (scales.has(keyAt(free))) {
    taken = free;
    free = 2 * free + 1;
  }
  while (free - taken > 1) {
    const int middle = (taken + free) / 2;
    (scales.has(keyAt(middle)) ? taken : free) = middle;
  }
  return keyAt(free);
}

OdResult OdDbObjectContextCollection::addContext(const OdDbAnnotationScale& scale) {
  double factor;
  if (scale.getName().empty() || scale.getScale(factor)) return eInvalidInput;
  if (hasContext(scale.getName())) return eDuplicateKey;
  auto scales = database_->getScaleListDictionary(OdDb::kForWrite);
  if (!scales) return scales.status();
  auto stored = std::make_unique<OdDbScale>();
  stored->setScaleName(scale.getName());
  stored->setPaperUnits(scale.getPaperUnits());
  stored->setDrawingUnits(scale.getDrawingUnits());
  return scales->setAt(freeScaleKey(*scales), std::move(stored)).status();
}

OdResult OdDbObjectContextCollection::removeContext(const OdString& name) {
  auto scale = getContext(name);
  if (!scale) return eKeyNotFound;
  return open<OdDbScale>(scale->uniqueIdentifier(), OdDb::kForWrite)->erase();
}

void OdDbObjectContextCollection::setOrder(const OdDbObjectIdArray& scales) {
  auto dictionary = database_->getScaleListDictionary(OdDb::kForWrite);
  if (!dictionary) return;
  OdDbObjectIdArray order;
  for (OdDbObjectId id : scales) {
    if (dictionary->has(id) && !order.contains(id)) order.push_back(id);
  }
  for (const auto& [key, id] : dictionary->entries()) {
    if (!order.contains(id)) order.push_back(id);
  }
  bool isInOrder = true;
  for (int i = 0; i < order.length(); ++i) isInOrder &= dictionary->nameAt(order[i]) == keyAt(i);
  if (isInOrder) return;
  // Uses temporary names first, since a new key may still belong to another scale.
  for (int i = 0; i < order.length(); ++i) dictionary->setName(dictionary->nameAt(order[i]), formatText(L"~%d", i));
  for (int i = 0; i < order.length(); ++i) dictionary->setName(formatText(L"~%d", i), keyAt(i));
}

// ---- Viewports ----

static constexpr const wchar_t* viewportScaleKey = L"ASDK_XREC_ANNOTATION_SCALE_INFO";

OdDbObjectId annotationScaleOf(const OdDbObject& viewport) {
  const auto dictionary = open<OdDbDictionary>(viewport.extensionDictionary());
  const auto record =
      dictionary ? dictionary->getAt<OdDbXrecord>(viewportScaleKey, OdDb::kForRead) : Opened<OdDbXrecord>();
  if (!record) return {};
  for (const OdResBuf& item : record->rbChain()) {
    if (const OdDbObjectId id = item.type == 340 ? idOf(item) : OdDbObjectId(); open<OdDbScale>(id)) return id;
  }
  return {};
}

OdResult setAnnotationScaleOf(OdDbObject& viewport, OdDbObjectId scale) {
  if (annotationScaleOf(viewport) == scale) return eOk;
  viewport.assertWriteEnabled();
  if (viewport.extensionDictionary().isNull()) viewport.createExtensionDictionary();
  const auto dictionary = open<OdDbDictionary>(viewport.extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return dictionary.status();
  if (scale.isNull()) return dictionary->getAt<OdDbXrecord>(viewportScaleKey, OdDb::kForWrite)->erase();
  auto record = dictionary->setAt(viewportScaleKey, std::make_unique<OdDbXrecord>());
  if (!record) return record.status();
  record->setFromRbChain({{90, 1}, idGroup(340, scale)});
  return eOk;
}

OdDbObjectContextCollection* OdDbObjectContextManager::contextCollection(std::wstring_view name) {
  return name == ODDB_ANNOTATIONSCALES_COLLECTION ? &scales_ : nullptr;
}

// ---- Serialisation ----

template <class Self, class Row>
void OdDbScale::storedValues(Self& s, const Row& row) {
  row(70, s.temporary_);
  row(300, s.name_);
  row(140, s.paperUnits_, positive);
  row(141, s.drawingUnits_, positive);
  row.derived(290, s.isUnitScale());
}
STORED_BY_ROWS(OdDbScale, OdDbObject, L"AcDbScale")
