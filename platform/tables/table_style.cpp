#include "tables/table_style.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/symbol_tables.h"

ODRX_DEFINE(OdDbTableStyle, OdDbObject, L"TABLESTYLE", L"ObjectDBX Classes", 4095)

namespace {

void put(OdResBufList& groups, int number, OdResBuf::Value value) {
  for (OdResBuf& group : groups) {
    if (group.type == number) return void(group.value = std::move(value));
  }
  groups.emplace_back(number, std::move(value));
}

// The last one counts: some files begin with a version under the number of another value.
const OdResBuf* last(const OdResBufList& groups, int number) {
  auto found =
      std::find_if(groups.rbegin(), groups.rend(), [&](const OdResBuf& group) { return group.type == number; });
  return found != groups.rend() ? &*found : nullptr;
}

// Other programs keep the looks a second time, and trust that more.
void dropOtherForms(const OdDbTableStyle& style) {
  auto dictionary = open<OdDbDictionary>(style.extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return;
  const OdDbObjectId other = dictionary->getAt(L"ACAD_ROUNDTRIP_2008_TABLESTYLE_CELLSTYLEMAP");
  if (auto record = open<OdDbObject>(other, OdDb::kForWrite)) record->erase();
  if (other) dictionary->remove(other);
}

void addStandard(OdDbDatabase* drawing) {
  auto styles = open<OdDbDictionary>(drawing->getTableStyleDictionaryId(true), OdDb::kForWrite);
  if (!styles) return;
  OdDbObjectId id = styles->getAt(L"Standard");
  if (!id) {
    OdResBuf measurement;
    const bool inInches = drawing->headerVar(L"MEASUREMENT", measurement) && measurement.integer() == 0;
    const OdDbObjectId text = drawing->getSymbolTable(drawing->getTextStyleTableId())->getAt(L"Standard");
    id = styles->setAt(L"Standard", std::make_unique<OdDbTableStyle>(text, inInches))->objectId();
  }
  if (!drawing->tablestyle().isResident()) drawing->setTablestyle(id);
}
[[maybe_unused]] const bool isAdded = (addDefaultContents(addStandard), true);

}  // namespace

OdDbTableStyle::OdDbTableStyle(OdDbObjectId textStyle, bool inInches) {
  const double margin = inInches ? 0.06 : 1.5;
  head_ = {{3, L"Standard"}, {70, 0}, {71, 0}, {40, margin}, {41, margin}, {280, 0}, {281, 0}};
  for (RowKind kind : {kData, kTitle, kHeader}) {
    const double height = kind == kTitle ? (inInches ? 0.25 : 6.0) : (inInches ? 0.18 : 4.5);
    OdResBufList groups{{140, height}, {170, kind == kData ? 2 : 5}, {62, 0}, {63, 257}, {283, 0}, {90, 512}, {91, 0},
                        {1, L""}};
    for (int edge = 0; edge < 6; ++edge) {
      groups.insert(groups.end(), {{274 + edge, -2}, {284 + edge, 1}, {64 + edge, 0}});
    }
    rows_.push_back({textStyle, std::move(groups)});
  }
}

TableRowLook OdDbTableStyle::look(RowKind kind) const {
  TableRowLook look;
  look.textHeight = kind == kTitle ? 6 : 4.5;
  if (size_t(kind) >= rows_.size()) return look;
  const Row& row = rows_[size_t(kind)];
  look.textStyle = row.textStyle;
  if (const OdResBuf* height = last(row.groups, 140); height && height->real() > 0) look.textHeight = height->real();
  if (const OdResBuf* place = last(row.groups, 170)) look.alignment = int(std::clamp<int64_t>(place->integer(), 1, 9));
  if (const OdResBuf* color = last(row.groups, 62)) look.color = int(std::clamp<int64_t>(color->integer(), 0, 256));
  return look;
}

double OdDbTableStyle::margin(int group) const {
  const OdResBuf* found = last(head_, group);
  return found ? std::max(found->real(), 0.0) : 1.5;
}

bool OdDbTableStyle::flowsUp() const {
  const OdResBuf* found = last(head_, 70);
  return found && found->integer() == 1;
}

bool OdDbTableStyle::isSuppressed(int group) const {
  const OdResBuf* found = last(head_, group);
  return found && found->integer();
}

OdResult OdDbTableStyle::setLook(RowKind kind, const TableRowLook& look) {
  if (size_t(kind) >= rows_.size() || !(look.textHeight > 0) || look.alignment < 1 || look.alignment > 9) {
    return eInvalidInput;
  }
  assertWriteEnabled();
  Row& row = rows_[size_t(kind)];
  row.textStyle = look.textStyle;
  put(row.groups, 140, look.textHeight);
  put(row.groups, 170, int64_t(look.alignment));
  put(row.groups, 62, int64_t(look.color));
  dropOtherForms(*this);
  return eOk;
}

OdResult OdDbTableStyle::setMargins(double horizontal, double vertical) {
  if (!(horizontal >= 0 && vertical >= 0)) return eInvalidInput;
  assertWriteEnabled();
  put(head_, 40, horizontal);
  put(head_, 41, vertical);
  dropOtherForms(*this);
  return eOk;
}

OdResult OdDbTableStyle::setFlowsUp(bool up) {
  assertWriteEnabled();
  put(head_, 70, int64_t(up));
  return eOk;
}

double OdDbTableStyle::rowHeight(RowKind kind, int lines) const {
  return look(kind).textHeight * 4 * lines / 3 + 2 * verticalMargin();
}

OdResult OdDbTableStyle::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbTableStyle");
  filer.wrResBufs(head_);
  for (const Row& row : rows_) {
    filer.wrName(7, row.textStyle);
    filer.wrResBufs(row.groups);
  }
  return eOk;
}

OdResult OdDbTableStyle::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbTableStyle")) return eBadDxfSequence;
  head_.clear();
  rows_.clear();
  while (int group = filer.nextItem()) {
    if (group == 7) {
      rows_.push_back({filer.rdName(NameOf::kTextStyle), {}});
    } else if (rows_.empty()) {
      filer.rdResBufs(head_);
    } else {
      filer.rdResBufs(rows_.back().groups);
    }
  }
  return eOk;
}
