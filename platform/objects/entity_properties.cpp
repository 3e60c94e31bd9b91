// Palette properties common to all entities.
#include "annotation/hyperlink.h"
#include "database/database.h"
#include "entities/entity.h"
#include "objects/object_access.h"

namespace {

OdString transparencyText(const OdDbEntity& entity) {
  const OdCmTransparency transparency = entity.transparency();
  if (transparency.isByLayer()) return L"ByLayer";
  return transparency.isByBlock() ? OdString(L"ByBlock") : formatText(L"%d", transparency.percent());
}

OdResult setTransparencyText(OdDbEntity& entity, const OdString& text) {
  if (equalNoCase(text, L"ByLayer")) return entity.setTransparency({});
  if (equalNoCase(text, L"ByBlock")) return entity.setTransparency(OdCmTransparency(OdCmTransparency::kByBlock << 24));
  wchar_t* end = nullptr;
  const long percent = std::wcstol(text.c_str(), &end, 10);
  if (end == text.c_str() || *end || percent < 0 || percent > 90) return eOutOfRange;
  return entity.setTransparency(OdCmTransparency::fromPercent(int(percent)));
}

OdString firstLink(const OdDbEntity& entity) {
  OdDbHyperlinkCollection links;
  if (const auto* all = query<OdDbEntityHyperlinkPE>(&entity)) all->getHyperlinkCollection(&entity, links, true);
  if (links.isEmpty()) return {};
  return links[0].description.empty() ? links[0].name : links[0].description;
}

OdString plotStyleText(const OdDbEntity& entity) {
  const OdDbDatabase* drawing = entity.database();
  return drawing && drawing->plotStyleMode() ? OdString(L"ByColor") : entity.plotStyleName();
}

const Rows<OdDbEntity> entity{
    {L"TrueColor", &OdDbEntity::color, [](OdDbEntity& e, const OdCmColor& color) { return e.setColor(color); }},
    {L"Layer", &OdDbEntity::layer, [](OdDbEntity& e, const OdString& name) { return e.setLayer(name); }},
    {L"Linetype", &OdDbEntity::linetype, [](OdDbEntity& e, const OdString& name) { return e.setLinetype(name); }},
    {L"LinetypeScale", &OdDbEntity::linetypeScale,
     [](OdDbEntity& e, double scale) { return scale > 0 ? e.setLinetypeScale(scale) : eOutOfRange; }},
    {L"PlotStyleName", plotStyleText,
     [](OdDbEntity& e, const OdString& name) { return name == plotStyleText(e) ? eOk : e.setPlotStyleName(name); }},
    {L"Lineweight", &OdDbEntity::lineWeight,
     [](OdDbEntity& e, OdDb::LineWeight weight) { return e.setLineWeight(weight); }},
    {L"EntityTransparency", transparencyText, setTransparencyText},
    {L"Hyperlinks", firstLink},
    {L"Handle", [](const OdDbEntity& e) { return formatText(L"%llX", uint64_t(e.handle())); }},
    {L"Material", &OdDbEntity::material, [](OdDbEntity& e, const OdString& name) { return e.setMaterial(name); }},
};

}  // namespace
