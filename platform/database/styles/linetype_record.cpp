/*
 * Keeps the dashes of a linetype and exchanges them with DXF files. The setters assert write
 * access or go through change(). storedValues lists the group codes once for both directions:
 * dxfOutFields runs through it once to write everything, while dxfInFields calls it again for each
 * group that it reads.
 */
#include "database/styles/linetype_record.h"
#include "database/stored_values.h"

ODRX_DEFINE(OdDbLinetypeTableRecord, OdDbSymbolTableRecord, L"LTYPE")

void OdDbLinetypeTableRecord::setComments(const OdString& text) { change(comments_, text); }
void OdDbLinetypeTableRecord::setPatternLength(double length) { change(patternLength_, length); }

// Negative counts become 0. Growing keeps the existing dashes, which readPattern relies on when it
// appends one at a time.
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

// ---- Serialisation ----

enum DashFlags { kAbsolute = 1, kText = 2, kShape = 4, kReadable = 8 };  // other programs ignore kReadable

template <class Self, class Row>
void OdDbLinetypeTableRecord::storedValues(Self& s, const Row& row) {
  using Linetype = OdDbLinetypeTableRecord;
  row(3, s.comments_);
  // Stored as a character code. When reading, anything other than S counts as A.
  row(
      72, s, [](const Linetype& s) { return int(s.scaledToFit_ ? L'S' : L'A'); },
      [](Linetype& s, int alignment) { s.scaledToFit_ = alignment == L'S'; });
  row.derived(73, s.numDashes());
  row(40, s.patternLength_);
  row.each(49, s.dashes_, [](auto& dash, const Row& row) {
    // Text takes precedence: a dash with both a text and a shape number is written as text.
    const bool hasText = !dash.text.empty(), hasShape = !hasText && dash.shapeNumber;
    row(49, dash.length);
    if (!row.isReading && row.filer.dwgVersion() == OdDb::kR12) return;  // has no texts and shapes in linetypes
    row(
        74, dash,
        [&](const Dash& dash) {
          // A readable text with absolute rotation gives 2 | 1 | 8 = 11. Without text or shape,
          // kReadable is left out.
          const int mark = hasText ? kText : hasShape ? kShape : 0;
          return mark | (dash.ucsOriented ? kAbsolute : 0) | (mark && dash.readable ? kReadable : 0);
        },
        [](Dash& dash, int flags) {
          dash.ucsOriented = flags & kAbsolute;
          dash.readable = flags & kReadable;
        });
    // A plain dash ends here when written. When reading, the text or shape number may not have
    // arrived yet, so the remaining rows must stay reachable.
    if (!row.isReading && !hasText && !hasShape) return;
    row(75, dash.shapeNumber);
    row(340, dash.style, always);
    row(46, dash.scale);
    row(50, dash.rotation, angle);
    row(44, dash.offset.x);
    row(45, dash.offset.y);
    if (row.isReading || hasText) row(9, dash.text);
  });
}

OdResult OdDbLinetypeTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbLinetypeTableRecord", 0);
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbLinetypeTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbLinetypeTableRecord")) return eBadDxfSequence;
  // The dashes from the file would otherwise be added to the old ones.
  dashes_.clear();
  while (int group = filer.nextItem()) {
    if (group == 2) rdName(filer);
    storedValues(*this, ReadRow{filer, group});
  }
  return eOk;
}
