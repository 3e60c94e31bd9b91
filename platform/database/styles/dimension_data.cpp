// The current dimension variables, dimension styles and their child styles.
#include "database/drawing_state.h"
#include "database/styles/dimension_style.h"

void OdDbDatabase::getDimstyleData(OdDbDimStyleTableRecord& record) const {
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) record.setValue(Dim(i), state_->dimensionValues[i]);
}

OdResult OdDbDatabase::setDimstyleData(const OdDbDimStyleTableRecord& record) {
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) state_->setDimension(Dim(i), record.value(Dim(i)));
  return eOk;
}

OdResult OdDbDatabase::setDimstyleData(OdDbObjectId style) {
  auto record = open<OdDbDimStyleTableRecord>(style);
  return record ? setDimstyleData(*record) : record.status();
}

// Suffixes of child styles like "Standard$0", which override values for one type of dimension.
static constexpr struct {
  const wchar_t *name, *suffix;
} families[] = {{L"AcDbRotatedDimension", L"$0"},
                {L"AcDbAlignedDimension", L"$0"},
                {L"AcDbArcDimension", L"$0"},
                {L"AcDb2LineAngularDimension", L"$2"},
                {L"AcDb3PointAngularDimension", L"$2"},
                {L"AcDbDiametricDimension", L"$3"},
                {L"AcDbRadialDimension", L"$4"},
                {L"AcDbRadialDimensionLarge", L"$4"},
                {L"AcDbOrdinateDimension", L"$6"},
                {L"AcDbLeader", L"$7"},
                {L"AcDbFcf", L"$7"}};
static const wchar_t* childSuffix(const OdRxClass* dimension) {
  for (auto& [name, suffix] : families) {
    if (dimension && dimension->name() == name) return suffix;
  }
  return nullptr;
}

OdString parentOfDimensionStyle(const OdString& name) {
  const bool isChild = std::ranges::any_of(families, [&](const auto& one) { return name.ends_with(one.suffix); });
  return isChild ? name.left(name.getLength() - 2) : OdString();
}

std::vector<OdDbObjectId> childrenOfDimensionStyle(const OdDbDatabase& drawing, const OdString& name) {
  const auto styles = drawing.getSymbolTable(drawing.getDimStyleTableId());
  std::vector<OdDbObjectId> children;
  for (const auto& family : families)
    if (const OdDbObjectId child = styles->getAt(name + family.suffix);
        child && std::ranges::find(children, child) == children.end())
      children.push_back(child);
  return children;
}

OdDbObjectId OdDbDatabase::getDimstyleChildId(const OdRxClass* dimension, OdDbObjectId parent) const {
  if (!parent) parent = dimstyle();
  auto style = open<OdDbDimStyleTableRecord>(parent);
  const wchar_t* suffix = childSuffix(dimension);
  if (!style || !suffix) return parent;
  const OdDbObjectId child = getSymbolTable(getDimStyleTableId())->getAt(style->getName() + suffix);
  return child ? child : parent;
}

OdResult OdDbDatabase::getDimstyleChildData(const OdRxClass* dimension, OdDbDimStyleTableRecord& record,
                                            OdDbObjectId child) const {
  const OdDbObjectId id = child ? child : getDimstyleChildId(dimension);
  auto style = open<OdDbDimStyleTableRecord>(id);
  if (!style) return style.status();
  const bool isCurrent = id == dimstyle() || id == getDimstyleChildId(dimension);
  auto current = open<OdDbDimStyleTableRecord>(dimstyle());
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
    const DimensionValue& now = state_->dimensionValues[i];
    const bool isOverridden = isCurrent && current && now != current->value(Dim(i));
    record.setValue(Dim(i), isOverridden ? now : style->value(Dim(i)));
  }
  return eOk;
}
