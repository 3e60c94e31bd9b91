#include "entities/match_properties.h"

#include "core/at_start.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/id_mapping.h"
#include "database/symbol_tables.h"
#include "entities/mtext.h"
#include "entities/planar_polyline.h"
#include "entities/text.h"
#include "entities/viewport.h"

ODRX_DEFINE_ABSTRACT(OdDbMatchProperties, OdRxObject)

// Entities of these classes are drawn without dashes, so their linetype isn't changed.
static bool takesLinetype(const OdDbEntity& target) {
  constexpr std::wstring_view others[] = {L"ATTRIB", L"ATTDEF", L"HATCH", L"MTEXT", L"POINT", L"VIEWPORT"};
  return std::ranges::find(others, std::wstring_view(target.isA()->dxfName())) == std::end(others);
}

void OdDbMatchProperties::copyProperties(const OdDbEntity* source, OdDbEntity* target, uint32_t flags) const {
  if (!source || !target || source == target) return;
  if (!takesLinetype(*target)) flags &= ~uint32_t(kLinetype | kLinetypeScale);
  target->matchProperties(*source, flags);
}

static const AtStart registered([] {
  static OdDbMatchProperties match;
  OdDbEntity::desc()->addX(OdDbMatchProperties::desc(), &match);
});

// The record of the same name in the target's drawing; copies the record if there is none. Returns null for records of
// external references, because they change with the referenced file.
static OdDbObjectId counterpart(OdDbObjectId id, const OdDbEntity& target) {
  OdDbDatabase* drawing = target.database();
  auto record = open<OdDbSymbolTableRecord>(id);
  if (!record || record->isDependent()) return {};
  if (!drawing || id.database() == drawing) return id;
  const OdString& kind = record->isA()->name();
  const OdDbObjectId table = kind == L"AcDbLayerTableRecord"       ? drawing->getLayerTableId()
                             : kind == L"AcDbTextStyleTableRecord" ? drawing->getTextStyleTableId()
                                                                   : drawing->getLinetypeTableId();
  OdDbIdMapping mapping;
  drawing->wblockCloneObjects({id}, table, mapping, OdDb::kDrcIgnore);
  return mapping.find(id);
}

void OdDbEntity::matchProperties(const OdDbEntity& source, uint32_t flags) {
  using Match = OdDbMatchProperties;
  if (flags & Match::kColor) setColor(source.color());
  if (flags & Match::kLayer) setLayer(counterpart(source.layerId(), *this));
  if (flags & Match::kLinetype) setLinetype(counterpart(source.linetypeId(), *this));
  if (flags & Match::kThickness) setThickness(source.thickness());
  if (flags & Match::kLinetypeScale) setLinetypeScale(source.linetypeScale());
  if (flags & Match::kLineweight) setLineWeight(source.lineWeight());
  if (flags & Match::kPlotStyle) setPlotStyleName(source.plotStyleName());
  if (flags & Match::kMaterial) setMaterial(source.material());
  if (flags & Match::kShadow) setShadowMode(source.shadowMode());
  if (flags & Match::kTransparency) setTransparency(source.transparency());
}

// Copies the constant width, if the source has one, and whether the dash pattern continues through the vertices.
void PlanarPolyline::matchProperties(const OdDbEntity& source, uint32_t flags) {
  SegmentedCurve::matchProperties(source, flags);
  const auto* other = dynamic_cast<const PlanarPolyline*>(&source);
  if (!(flags & OdDbMatchProperties::kPolyline) || !other) return;
  const OdGiPolyline model = other->shape();
  OdGiPolyline own = shape();
  own.lineTypeGeneration = model.lineTypeGeneration;
  const double width = model.vertices.empty() ? 0 : model.vertices.front().startWidth;
  if (std::all_of(model.vertices.begin(), model.vertices.end(),
                  [&](const auto& vertex) { return vertex.startWidth == width && vertex.endWidth == width; })) {
    for (auto& vertex : own.vertices) vertex.startWidth = vertex.endWidth = width;
  }
  setShape(own);
}

void OdDbViewport::matchProperties(const OdDbEntity& source, uint32_t flags) {
  OdDbEntity::matchProperties(source, flags);
  const auto* other = OdDbViewport::cast(&source);
  if (!(flags & OdDbMatchProperties::kViewport) || !other) return;
  assertWriteEnabled();
  on_ = other->on_;
  shadePlot_ = other->shadePlot_;
  shadePlotId_ = other->shadePlotId_;
  settings_ = other->settings_;
  if (locked_) return;  // a locked viewport keeps its scale
  locked_ = other->locked_;
  view_.height = height_ / other->customScale();
  standardScale_ = other->standardScale_;
}

// Text style and height of single-line or multiline text.
struct TextLook {
  OdDbObjectId style;
  double height = 0;
};
static TextLook textLookOf(const OdDbEntity& source) {
  if (const auto* text = OdDbText::cast(&source)) return {text->textStyle(), text->height()};
  const auto* text = OdDbMText::cast(&source);
  return text ? TextLook{text->textStyle(), text->textHeight()} : TextLook{};
}

void OdDbText::matchProperties(const OdDbEntity& source, uint32_t flags) {
  OdDbEntity::matchProperties(source, flags);
  const TextLook look = flags & OdDbMatchProperties::kText ? textLookOf(source) : TextLook{};
  if (!look.height) return;
  if (const OdDbObjectId style = counterpart(look.style, *this)) setTextStyle(style);
  setHeight(look.height);
  if (const auto* text = OdDbText::cast(&source)) {
    setWidthFactor(text->widthFactor());
    setOblique(text->oblique());
  }
}

void OdDbMText::matchProperties(const OdDbEntity& source, uint32_t flags) {
  OdDbEntity::matchProperties(source, flags);
  const TextLook look = flags & OdDbMatchProperties::kText ? textLookOf(source) : TextLook{};
  if (!look.height) return;
  if (const OdDbObjectId style = counterpart(look.style, *this)) setTextStyle(style);
  setTextHeight(look.height);
}
