#include "tables/drawing_fields.h"

#include "core/path.h"
#include "core/translation.h"
#include "core/units.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/summary_info.h"

namespace {

constexpr wchar_t ownProperty[] = L"CustomDP.";

OdString scaleOf(const OdDbPlotSettings::Settings& s) {
  const bool fits = s.flags & OdDbPlotSettings::kUseStandardScale && s.standardScale == 0;
  return fits ? OdString(Text{0, L"Scaled to fit"})
              : plainNumber(s.scaleNumerator, 6) + L":" + plainNumber(s.scaleDenominator, 6);
}

OdString orNone(const OdString& text) { return text.empty() || text == L"none_device" ? OdString(L"None") : text; }

// For a layout without a paper size, the size of its limits.
OdString paperOf(const OdDbLayout& sheet) {
  OdString name = sheet.getCanonicalMediaName();
  name.replace(L"_", L" ");
  if (!name.empty()) return name;
  OdGeVector2d size(sheet.settings().paperWidth, sheet.settings().paperHeight);
  if (!(size.x > 0 && size.y > 0) && !sheet.modelType())
    size = (sheet.space().limitsMax - sheet.space().limitsMin) * (sheet.plotPaperUnits() == 0 ? 25.4 : 1);
  return size.x > 0 && size.y > 0 ? plainNumber(size.x, 6) + L" x " + plainNumber(size.y, 6) + L" mm"
                                  : OdString(L"None");
}

struct LayoutField {
  const wchar_t *name, *caption;
  OdString (*text)(const OdDbLayout& sheet);
};
constexpr LayoutField layoutFields[] = {
    {L"CTAB", L"Layout name", [](const OdDbLayout& sheet) { return OdString(sheet.getLayoutName()); }},
    {L"DeviceName", L"Plotter", [](const OdDbLayout& sheet) { return orNone(sheet.getPlotCfgName()); }},
    {L"PageSetupName", L"Page setup", [](const OdDbLayout& sheet) { return orNone(sheet.getPlotSettingsName()); }},
    {L"PaperSize", L"Paper Size", paperOf},
    {L"PlotScale", L"Plot scale", [](const OdDbLayout& sheet) { return scaleOf(sheet.settings()); }},
    {L"PlotStyleTable", L"Plot style table",
     [](const OdDbLayout& sheet) { return orNone(sheet.getCurrentStyleSheet()); }}};

struct SummaryField {
  const wchar_t *name, *caption;
  OdString OdDbDatabaseSummaryInfo::*text;
};
constexpr SummaryField summaryFields[] = {
    {L"Title", L"Title", &OdDbDatabaseSummaryInfo::title},
    {L"Subject", L"Subject", &OdDbDatabaseSummaryInfo::subject},
    {L"Author", L"Author", &OdDbDatabaseSummaryInfo::author},
    {L"Comments", L"Comments", &OdDbDatabaseSummaryInfo::comments},
    {L"Keywords", L"Keywords", &OdDbDatabaseSummaryInfo::keywords},
    {L"HyperlinkBase", L"Hyperlink base", &OdDbDatabaseSummaryInfo::hyperlinkBase},
    {L"LastSavedBy", L"Last saved by", &OdDbDatabaseSummaryInfo::lastSavedBy},
    {L"RevisionNumber", L"Revision number", &OdDbDatabaseSummaryInfo::revisionNumber}};

// Placeholder for empty properties, so that the field stays visible.
OdValue filledIn(const OdString& text) { return OdValue(text.empty() ? OdString(L"----") : text); }

}  // namespace

bool drawingField(const OdString& name, const OdDbDatabase& drawing, const OdDbLayout* sheet, OdValue& value) {
  for (const LayoutField& field : layoutFields)
    if (sheet && equalNoCase(name, field.name)) {
      value = OdValue(field.text(*sheet));
      return true;
    }
  if (equalNoCase(name, L"Date") || equalNoCase(name, L"PlotDate")) {
    value = OdValue(OdDbDate::now());
    return true;
  }
  if (equalNoCase(name, L"CreateDate")) {
    value = OdValue(drawing.tdcreate());
    return true;
  }
  if (equalNoCase(name, L"SaveDate")) {
    value = OdValue(drawing.tdupdate());
    return true;
  }
  if (equalNoCase(name, L"Filesize")) {
    FileStatus file;
    const bool isSaved = !drawing.getFilename().empty() && fileStatus(drawing.getFilename(), file);
    value = isSaved ? OdValue(int64_t(file.size)) : filledIn({});
    return true;
  }
  OdDbDatabaseSummaryInfo info;
  oddbGetSummaryInfo(&drawing, info);
  for (const SummaryField& field : summaryFields)
    if (equalNoCase(name, field.name)) {
      value = filledIn(info.*field.text);
      return true;
    }
  if (!equalNoCase(name.left(int(std::size(ownProperty)) - 1), ownProperty)) return false;
  for (const auto& [own, text] : info.custom)
    if (equalNoCase(name.mid(int(std::size(ownProperty)) - 1), own)) {
      value = filledIn(text);
      return true;
    }
  value = filledIn({});  // the drawing may get the property later
  return true;
}

std::vector<DrawingField> drawingFields(const OdDbDatabase& drawing) {
  std::vector<DrawingField> fields{
      {L"CreateDate", L"Created"}, {L"SaveDate", L"Modified"}, {L"Filesize", L"File size"}};
  for (const LayoutField& field : layoutFields) fields.push_back({field.name, field.caption});
  for (const SummaryField& field : summaryFields) fields.push_back({field.name, field.caption});
  OdDbDatabaseSummaryInfo info;
  oddbGetSummaryInfo(&drawing, info);
  for (const auto& [own, text] : info.custom) fields.push_back({ownProperty + own, own});
  return fields;
}
