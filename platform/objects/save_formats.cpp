#include "objects/save_formats.h"

#include "core/path.h"
#include "database/files/drawing_files.h"
#include "editor/document.h"

namespace {

constexpr std::pair<const wchar_t*, int> names[] = {
    {L"R12", OdDb::kR12},   {L"R13", versionR13},   {L"R14", OdDb::kR14},
    {L"2000", OdDb::k2000}, {L"2004", OdDb::k2004}, {L"2007", OdDb::k2007},
    {L"2010", OdDb::k2010}, {L"2013", OdDb::k2013}, {L"2018", OdDb::k2018}};

}  // namespace

OdString nameOfVersion(int version) {
  const auto known = std::ranges::find(names, version, [](const auto& one) { return one.second; });
  return known == std::end(names) ? L"No version" : known->first;
}

OdDb::DwgVersion versionNamed(std::wstring_view name) {
  const auto known = std::ranges::find(names, name, [](const auto& one) { return std::wstring_view(one.first); });
  return known == std::end(names) ? OdDb::kDefaultVersion : OdDb::DwgVersion(known->second);
}

SaveFormat usualFormat(const OdDbDatabase& drawing, const OdString& path) {
  const auto version = OdDb::DwgVersion(drawing.originalFileVersion());
  // R14 knows only one layout, so older drawings become version 2000.
  const bool isDxf = hasDxfExtension(path);
  return {isDxf, isDxf || version >= OdDb::kR14 ? version : OdDb::k2000};
}

int fillDwgSaveFormatFilters(CNavFilterArray& filters) {
  for (const auto& [isDxf, version] : saveFormats)
    filters.push_back({nameOfVersion(version) + (isDxf ? L" DXF" : L" DWG"), isDxf ? L"*.dxf" : L"*.dwg"});
  const SaveFormat usual = usualFormat(*curDatabase(), curDatabase()->getFilename());
  const auto own = std::ranges::find(saveFormats, usual);
  return own == std::end(saveFormats) ? 0 : int(own - saveFormats);
}
