#include "database/styles/linetype_record.h"
#include "database/filer.h"

ODRX_DEFINE(OdDbLinetypeTableRecord, OdDbSymbolTableRecord, L"LTYPE")

void OdDbLinetypeTableRecord::setComments(const OdString& text) { change(comments_, text); }
void OdDbLinetypeTableRecord::setPatternLength(double length) { change(patternLength_, length); }
void OdDbLinetypeTableRecord::setIsScaledToFit(bool fit) { change(scaledToFit_, fit); }

void OdDbLinetypeTableRecord::setNumDashes(int count) {
  assertWriteEnabled();
  dashes_.resize(size_t(std::max(count, 0)));
}

OdDbLinetypeTableRecord::Dash& OdDbLinetypeTableRecord::change(int i) {
  assertWriteEnabled();
  return dashes_[i];
}
void OdDbLinetypeTableRecord::setDashAt(int i, const Dash& dash) { change(i) = dash; }
void OdDbLinetypeTableRecord::setDashLengthAt(int i, double length) { change(i).length = length; }
void OdDbLinetypeTableRecord::setTextAt(int i, const OdString& text) { change(i).text = text; }
void OdDbLinetypeTableRecord::setShapeNumberAt(int i, int number) { change(i).shapeNumber = number; }
void OdDbLinetypeTableRecord::setShapeStyleAt(int i, OdDbObjectId style) { change(i).style = style; }
void OdDbLinetypeTableRecord::setShapeOffsetAt(int i, const OdGeVector2d& offset) { change(i).offset = offset; }
void OdDbLinetypeTableRecord::setShapeRotationAt(int i, double angle) { change(i).rotation = angle; }
void OdDbLinetypeTableRecord::setShapeScaleAt(int i, double scale) { change(i).scale = scale; }
void OdDbLinetypeTableRecord::setShapeIsUcsOrientedAt(int i, bool oriented) { change(i).ucsOriented = oriented; }

// ---- Groups ----

OdResult OdDbLinetypeTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbLinetypeTableRecord", 0);
  filer.wrString(3, comments_);
  filer.wrInt16(72, scaledToFit_ ? L'S' : L'A');
  filer.wrInt16(73, int16_t(numDashes()));
  filer.wrDouble(40, patternLength_);
  for (const Dash& dash : dashes_) {
    const bool hasText = !dash.text.empty(), hasShape = !hasText && dash.shapeNumber;
    filer.wrDouble(49, dash.length);
    filer.wrInt16(74, int16_t((hasText ? 2 : hasShape ? 4 : 0) | (dash.ucsOriented ? 1 : 0)));
    if (!hasText && !hasShape) continue;
    filer.wrInt16(75, int16_t(dash.shapeNumber));
    filer.wrObjectId(340, dash.style);
    filer.wrDouble(46, dash.scale);
    filer.wrAngle(50, dash.rotation);
    filer.wrDouble(44, dash.offset.x);
    filer.wrDouble(45, dash.offset.y);
    if (hasText) filer.wrString(9, dash.text);
  }
  return eOk;
}

OdResult OdDbLinetypeTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbLinetypeTableRecord")) return eBadDxfSequence;
  dashes_.clear();
  while (int group = filer.nextItem()) {
    switch (group) {
      case 2:
        rdName(filer);
        continue;
      case 3:
        comments_ = filer.rdString();
        continue;
      case 72:
        scaledToFit_ = filer.rdInt16() == L'S';
        continue;
      case 40:
        patternLength_ = filer.rdDouble();
        continue;
      case 49:
        dashes_.emplace_back().length = filer.rdDouble();
        continue;
    }
    if (dashes_.isEmpty()) continue;
    Dash& dash = dashes_.last();
    switch (group) {
      case 74:
        dash.ucsOriented = filer.rdInt16() & 1;
        break;
      case 75:
        dash.shapeNumber = filer.rdInt16();
        break;
      case 340:
        dash.style = filer.rdObjectId();
        break;
      case 46:
        dash.scale = filer.rdDouble();
        break;
      case 50:
        dash.rotation = filer.rdAngle();
        break;
      case 44:
        dash.offset.x = filer.rdDouble();
        break;
      case 45:
        dash.offset.y = filer.rdDouble();
        break;
      case 9:
        dash.text = filer.rdString();
        break;
    }
  }
  return eOk;
}
