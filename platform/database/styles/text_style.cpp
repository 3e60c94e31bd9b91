/*
 * Holds the values of text styles and moves them to and from DXF. Most groups are listed once in
 * storedValues(), which writing and reading both run with their own row type; the name and the
 * flags of group 70 are handled separately. The typeface travels as extended data instead: xData()
 * adds it to the data of the base class, and setXData() takes it out again. Closing or restoring a
 * record raises the counter behind revision().
 */
#include "database/styles/text_style.h"
#include "database/stored_values.h"

ODRX_DEFINE(OdDbTextStyleTableRecord, OdDbSymbolTableRecord, L"STYLE")

void OdDbTextStyleTableRecord::setFileName(const OdString& name) { change(fileName_, name); }
void OdDbTextStyleTableRecord::setBigFontFileName(const OdString& name) { change(bigFont_, name); }
void OdDbTextStyleTableRecord::setPriorSize(double height) { change(priorSize_, height); }
void OdDbTextStyleTableRecord::setObliquingAngle(double angle) { change(oblique_, angle); }
void OdDbTextStyleTableRecord::setIsVertical(bool vertical) { change(vertical_, vertical); }
// Keeps only the bits 2 and 4, so 7 becomes 6.
void OdDbTextStyleTableRecord::setFlagBits(int bits) { change(flagBits_, bits & 6); }
void OdDbTextStyleTableRecord::setIsShapeFile(bool shapes) { change(shapeFile_, shapes); }

OdResult OdDbTextStyleTableRecord::setTextSize(double height) {
  // Written as a negation so that NaN is refused too; height < 0 would let it pass.
  if (!(height >= 0)) return eOutOfRange;
  change(textSize_, height);
  return eOk;
}

OdResult OdDbTextStyleTableRecord::setXScale(double factor) {
  // Zero is refused here, unlike for the text size, where it means that the height isn't fixed.
  if (!(factor > 0)) return eOutOfRange;
  change(xScale_, factor);
  return eOk;
}

void OdDbTextStyleTableRecord::font(OdString& typeface, bool& bold, bool& italic, int& charset,
                                    int& pitchAndFamily) const {
  typeface = font_.typeface;
  bold = font_.bold;
  italic = font_.italic;
  charset = font_.charset;
  pitchAndFamily = font_.pitchAndFamily;
}

void OdDbTextStyleTableRecord::setFont(const OdString& typeface, bool bold, bool italic, int charset,
                                       int pitchAndFamily) {
  change(font_, Font{typeface, bold, italic, charset, pitchAndFamily});
}

// ---- Serialisation. The typeface is stored as extended data. ----

template <class Self, class Row>
void OdDbTextStyleTableRecord::storedValues(Self& s, const Row& row) {
  // Reading is more lenient than setTextSize(): a negative height becomes 0 instead of an error.
  row(40, s.textSize_, readBy([](double stored, double& size) { size = std::max(0.0, stored); }));
  row(41, s.xScale_, positive);
  row(50, s.oblique_, angle);
  row(71, s.flagBits_, readBy([](int stored, int& flags) { flags = stored & 6; }));
  row(42, s.priorSize_);
  row(3, s.fileName_);
  row(4, s.bigFont_);
}

OdResult OdDbTextStyleTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  // Bit 1 is the shape file, bit 4 vertical text; both together give 5.
  wrHead(filer, L"AcDbTextStyleTableRecord", shapeFile_ | vertical_ << 2);
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbTextStyleTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbTextStyleTableRecord")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 2) rdName(filer);
    if (group == 70) {
      shapeFile_ = filer.rdInt16() & 1;
      vertical_ = filer.rdInt16() & 4;
    }
    // Each group is offered to the whole list, including 2 and 70, which have no row there.
    storedValues(*this, ReadRow{filer, group});
  }
  return eOk;
}

static constexpr int boldFont = 0x2000000, italicFont = 0x1000000;

// Shared by the styles of all drawings, so a cached layout needs to compare just one number.
static int changes = 0;

int OdDbTextStyleTableRecord::revision() { return changes; }
// Counts without checking whether a value differs, so the revision may rise although the style
// looks the same.
void OdDbTextStyleTableRecord::subClose() {
  OdDbSymbolTableRecord::subClose();
  ++changes;
}
void OdDbTextStyleTableRecord::restored() {
  OdDbSymbolTableRecord::restored();
  ++changes;
}

OdResBufList OdDbTextStyleTableRecord::xData(const OdString& application) const {
  OdResBufList data = OdDbSymbolTableRecord::xData(application);
  // An empty application name asks for the data of all applications. Without a typeface nothing is
  // added.
  if (!font_.typeface.empty() && (application.empty() || equalNoCase(application, L"ACAD"))) {
    // The character set is in bits 8 to 15 and the pitch and family in the lowest byte: bold with
    // character set 1 and pitch 2 gives 0x2000102.
    const int packed = (font_.bold ? boldFont : 0) | (font_.italic ? italicFont : 0) | (font_.charset & 0xFF) << 8 |
                       (font_.pitchAndFamily & 0xFF);
    data.insert(data.end(), {{1001, L"ACAD"}, {1000, font_.typeface}, {1071, packed}});
  }
  return data;
}

// Divides the list at its 1001 items: a section named ACAD describes the font, the others go to
// the base class.
OdResult OdDbTextStyleTableRecord::setXData(const OdResBufList& data) {
  OdResBufList others;
  bool isOurs = false;
  // Starts with the present font, so data without an ACAD section leaves it unchanged.
  Font font = font_;
  for (const OdResBuf& item : data) {
    // Must come before the other tests, because the 1001 item itself already belongs to the
    // section it opens.
    if (item.type == 1001) isOurs = equalNoCase(item.text(), L"ACAD");
    if (!isOurs) {
      others.push_back(item);
    } else if (item.type == 1001) {
      // The section replaces the whole font: if it has no typeface, the style loses its own.
      font = {};
    } else if (item.type == 1000) {
      font.typeface = item.text();
    } else if (item.type == 1071) {
      const int packed = int(item.integer());
      font.bold = packed & boldFont;
      font.italic = packed & italicFont;
      font.charset = packed >> 8 & 0xFF;
      font.pitchAndFamily = packed & 0xFF;
    }
  }
  change(font_, font);
  // The base class gets the list without the font; otherwise xData() would return that section
  // twice.
  return OdDbSymbolTableRecord::setXData(others);
}
