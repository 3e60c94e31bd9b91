#include "tables/table_style.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/symbol_tables.h"

ODRX_DEFINE(OdDbTableStyle, OdDbObject, L"TABLESTYLE", L"ObjectDBX Classes", 4095)

namespace {

// The last one counts: some files begin with a version under the number of another value.
const OdResBuf* last(const OdResBufList& groups, int number) {
  auto found =
      std::find_if(groups.rbegin(), groups.rend(), [&](const OdResBuf& group) { return group.type == number; });
  return found != groups.rend() ? &*found : nullptr;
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
