#include "text/text_style_rules.h"

#include "annotation/annotative.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/text_style.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "prompts/number_text.h"

bool hasOnlyValidStyleNameChars(const OdString& name) { return !name.empty() && !hasBadLetters(name); }

bool normalizeStyleName(OdString& name) {
  if (shortVariable(L"EXTNAMES")) return name.size() < 256;
  if (name.size() >= 32 || name.find(L'\'') != name.npos) return false;
  name.makeUpper();
  return true;
}

OdDbObjectId findTextStyleId(const OdString& name) {
  const OdDbDatabase* drawing = curDatabase();
  return drawing ? drawing->getSymbolTable(drawing->getTextStyleTableId())->getAt(name) : OdDbObjectId();
}

static OdString withAllZeros(double value, int unit) {
  return formatDistanceDimzin1(value, unit, neededPrecision(value, unit));
}

OdString formatRealValue(double value) { return withAllZeros(value, kDecimal); }

OdString formatDistanceValue(double value) {
  constexpr int scientific = 1;
  const int unit = lengthUnit();
  const double limit = unit == 3 ? 12000 : unit == 4 ? 1200000000.0 : unit == 1 ? 1e300 : 10000000.0;
  return withAllZeros(value, value >= limit ? scientific : unit);
}

// Uses degrees and minutes instead of surveyor's units, which are bearings.
OdString formatAngleValue(double angle) {
  const int unit = shortVariable(L"AUNITS");
  return angleText(angle, angularStyle(unit == kSurveyor ? int(kDegMinSec) : unit).withZeros(0));
}

constexpr double degree = OdaPI / 180, full = 2 * OdaPI, steepest = 85 * degree, slack = 1e-12;

bool isObliqueAngleInRange(double angle) {
  return (angle >= 0 && angle <= steepest + slack) || (angle >= full - steepest - slack && angle <= full);
}

OdString formatObliqueAngle(double angle) {
  if (angle < 0) angle += full;
  if (!isObliqueAngleInRange(angle)) return {};
  if (angle <= steepest + slack) return formatAngleValue(angle);
  const OdString text = formatAngleValue(full - angle);
  return text.starts_with(L"0") && text.find_first_of(L"123456789") == text.npos ? text : OdString(L"-" + text);
}

bool isAnnotativeStyle(const OdDbTextStyleTableRecord& style) { return getObjectAnnotative(&style); }

bool hasPaperOrientation(const OdDbTextStyleTableRecord& style) {
  auto* orientation = query<OdDbPaperOrientationPE>(&style);
  return orientation && orientation->paperOrientation(&style);
}

void setStyleAnnotative(OdDbTextStyleTableRecord& style, bool annotative, bool followsPaper) {
  if (!annotative && !isAnnotativeStyle(style)) return;
  kvdbRegApp(L"AcadAnnotative");
  kvdbRegApp(L"AcadAnnoPO");
  if (auto* extension = query<OdDbAnnotativeObjectPE>(&style)) extension->setAnnotative(&style, annotative);
  if (auto* orientation = query<OdDbPaperOrientationPE>(&style)) {
    orientation->setPaperOrientation(&style, annotative && followsPaper);
  }
}

void setStyleTypeface(OdDbTextStyleTableRecord& style, const OdString& typeface, bool bold, bool italic) {
  OdString before;
  bool wasBold = false, wasItalic = false;
  int charset = 0, pitch = 0;
  style.font(before, wasBold, wasItalic, charset, pitch);
  const bool isSame = equalNoCase(before, typeface);
  style.setFont(typeface, bold, italic, isSame ? charset : 0, isSame ? pitch : 0);
}

void setStyleHeight(OdDbTextStyleTableRecord& style, double height) {
  style.setTextSize(height);
  style.setPriorSize(realVariable(L"TEXTSIZE"));
}
