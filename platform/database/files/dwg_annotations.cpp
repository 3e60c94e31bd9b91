#include "database/files/dwg_annotations.h"

// ---- Texts ----

int dwg::usualInText(DwgReader& f, int) { return f.since(OdDb::k2000) ? f.byte() : 0; }

int dwg::usualInText(DwgWriter& f, int verticalGroup) {
  if (!f.since(OdDb::k2000)) return 0;
  const BufferedObject& from = f.object.from;
  constexpr std::string_view text = "AcDbText";
  const DxfItem* place = from.find(10, text);
  const int usual = (!place || place->real[2] == 0 ? kNoHeight : 0) | (from.find(11, text) ? 0 : kNoSecondPoint) |
                    (from.real(51, 0, text) == 0 ? kNotSlanted : 0) | (from.real(50, 0, text) == 0 ? kNotTurned : 0) |
                    (from.real(41, 1, text) == 1 ? kNotStretched : 0) | (from.integer(71, 0, text) ? 0 : kNotMirrored) |
                    (from.integer(72, 0, text) ? 0 : kAtLeft) | (from.integer(verticalGroup) ? 0 : kOnBaseline);
  f.object.data.byte(unsigned(usual));
  return usual;
}

void dwg::placesOfText(DwgReader& f, int usual) {
  BitInput& data = f.source.data;
  const bool isNew = f.since(OdDb::k2000);
  double at[3] = {};
  if (!(usual & kNoHeight)) at[2] = isNew ? data.real() : data.shortReal();
  for (int i = 0; i < 2; ++i) at[i] = data.real();
  f.source.groups.point(10, at, 3);
  const bool isAligned = !(usual & kAtLeft) || !(usual & kOnBaseline), isThere = !(usual & kNoSecondPoint);
  for (int i = 0; i < 2; ++i) at[i] = !isThere ? 0 : isNew ? data.realNear(at[i]) : data.real();
  if (isAligned) f.source.groups.point(11, at, 3);
}

void dwg::placesOfText(DwgWriter& f, int usual) {
  BitOutput& data = f.object.data;
  const bool isNew = f.since(OdDb::k2000);
  const std::array<double, 3> at = f.pointOf(10), aligned = f.pointOf(11);
  if (!(usual & kNoHeight)) isNew ? data.real(at[2]) : data.shortReal(at[2]);
  for (size_t i = 0; i < 2; ++i) data.real(at[i]);
  if (usual & kNoSecondPoint) return;
  for (size_t i = 0; i < 2; ++i) isNew ? data.realNear(aligned[i], at[i]) : data.real(aligned[i]);
}

bool dwg::hasColumns(DwgReader& f) { return f.bit(); }

bool dwg::hasColumns(DwgWriter& f) {
  bool isMark = false, isAnnotative = false;  // the last number of the mark is 0 if the text is no longer annotative
  for (const DxfItem& item : f.object.from.items) {
    if (item.group == 1001) isMark = textOf(item) == "AcadAnnotative";
    if (isMark && item.group == 1070) isAnnotative = item.integer;
  }
  f.object.data.bit(!isAnnotative);
  return !isAnnotative;
}

void dwg::placeOfColumns(DwgReader& f) {
  f.int32(), f.embeddedObject(), f.constant(70, 1), f.point(10), f.point(11);
  for (int group = 40; group < 44; ++group) f.real(group);
}

// These values repeat those of the text. Texts without columns don't store them.
void dwg::placeOfColumns(DwgWriter& f) {
  f.subclass("AcDbMText"), f.int32(71, 1), f.point(11), f.point(10);
  f.real(41), f.real(46), f.real(42), f.real(43), f.embeddedObject();
}

void dwg::linesOfAttribute(DwgReader& f) {
  enum { kOfAttribute = 2, kOfDefinition = 4 };
  const int kind = f.byte();
  if (!(kind & (kOfAttribute | kOfDefinition))) return;
  f.later([&] {
    f.constant(71, kind), f.embeddedObject(), f.source.records.passEntityHead(f.source), paragraph(f);
    f.drop([&] { columnsOfParagraph(f); });  // DXF lacks these groups here
    const int size = f.int16();
    if (size) f.source.data.skip(8 * size_t(size)), f.hardPointer(), f.int16();
  });
}

void dwg::linesOfAttribute(DwgWriter& f) {
  constexpr int oneLine = 1;
  DwgObject& object = f.object;
  const std::span<const DxfItem> items = object.from.items;
  const auto lines = std::ranges::find(items, 101, &DxfItem::group);
  if (lines == items.end()) return object.data.byte(oneLine);
  f.byte(71);
  const auto isMarker = [](const DxfItem& item) { return item.group == 100; };
  const auto own = std::find_if(items.begin(), lines, isMarker), end = std::find_if(own + 1, lines, isMarker);
  std::vector<DxfItem> groups(own, end);  // common properties such as the layer
  DxfItem marker = *own;
  marker.text = "AcDbMText";
  marker.length = uint32_t(std::strlen(marker.text));
  groups.push_back(marker);
  groups.insert(groups.end(), lines + 1,
                std::find_if(lines, items.end(), [](const DxfItem& item) { return item.group >= 1000; }));
  BufferedObject text;
  text.type = "MTEXT";
  text.lastClass = textOf(marker);
  text.items = groups;
  object.embedded(text);
  object.data.shortInt16(0);  // size of the data for annotation scales
}

void dwg::numberInText(DwgWriter& f, int group, double usual) {
  char digits[32];
  f.object.text({digits, size_t(std::snprintf(digits, sizeof digits, "%.16g", f.realOf(group, usual)))});
}

void dwg::nameOfStyle(DwgWriter& f) {
  const auto& styles = f.object.drawing.records("STYLE");
  const auto style = std::ranges::find(styles, f.object.from.reference(7), &BufferedObject::handle);
  f.object.text(style == styles.end() ? "Standard" : (*style)->text(2));
}

// ---- Dimensions ----

void dwg::placeOfText(DwgReader& f) {
  BitInput& data = f.source.data;
  const double x = data.real(), y = data.real(), at[] = {x, y, data.shortReal()};
  f.source.groups.point(11, at, 3);
}

void dwg::placeOfText(DwgWriter& f) {
  const std::array<double, 3> at = f.pointOf(11);
  for (size_t i = 0; i < 2; ++i) f.object.data.real(at[i]);
  f.object.data.shortReal(at[2]);
}

namespace {
enum InFile { kIsTextUsual = 1, kOwnsBlock = 2, kUnknown = 8 };
enum InDxf { kOwnsBlockInDxf = 32, kAlongX = 64, kIsTextMoved = 128 };
}

void dwg::kindOfDimension(DwgReader& f, DimensionKind kind) {
  const int state = f.byte();
  f.constant(70, kind | (state & kOwnsBlock ? kOwnsBlockInDxf : 0) | (state & kIsTextUsual ? 0 : kIsTextMoved));
}

void dwg::kindOfDimension(DwgWriter& f, DimensionKind) {
  const int64_t kind = f.wholeOf(70, 0);
  f.object.data.byte((kind & kIsTextMoved ? 0 : kIsTextUsual) | (kind & kOwnsBlockInDxf ? kOwnsBlock : 0) | kUnknown);
}

void dwg::axisOfOrdinate(DwgReader& f) {
  if (f.byte() & 1) f.source.groups.addBit(70, kAlongX);
}

void dwg::axisOfOrdinate(DwgWriter& f) {
  f.object.data.byte((f.object.from.integer(70, 0, "AcDbDimension") & kAlongX) != 0);
}

// ---- Leaders ----

void dwg::firstPointAgain(DwgWriter& f) {
  double first[3] = {};
  f.object.from.point(10, first);
  f.object.data.shortPoint(first);
}

// ---- Multileaders ----

int dwg::kindOfLines(DwgWriter& f) {
  int kind = 0;  // the last group 170; earlier ones belong to the text and to single lines
  for (const DxfItem& item : f.object.from.items) kind = item.group == 170 ? int(item.integer) : kind;
  return kind;
}
