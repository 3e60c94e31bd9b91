/*
 * Walks the bytes of a design file once and builds an index of elements, leaving most of their
 * values undecoded in bytes_. The accessors decode those on request, so an element has meaning
 * just with the DesignFile that found it. The first settings element supplies the units and
 * decides between flat and 3D, which has to be settled before points are decoded.
 * DgnFileInfo::read reduces all this to names and drops the bytes.
 */
#include "dgn/design_file.h"

#include <cmath>
#include <set>

#include "core/displayed_path.h"
#include "core/path.h"
#include "core/text_file.h"
#include "core/translation.h"
#include "core/units.h"
#include "database/insertion_units.h"
#include "editor/output.h"
#include "windows/message_box.h"

namespace {

constexpr Text ownUnit{52546, L"Custom"};
constexpr Text notSupported{0, L"%s is not a DGN file of version 7. Other versions are not supported."};

uint8_t byteOf(const std::string& bytes, size_t at) { return at < bytes.size() ? uint8_t(bytes[at]) : 0; }
// The low byte comes first: FE 02 gives 0x02FE, which is 766.
int wordOf(const std::string& bytes, size_t at) { return byteOf(bytes, at) | byteOf(bytes, at + 1) << 8; }

// Splines, and elements that can't be converted: surfaces, dimensions, shared cells, tags and others. The latter are
// only kept to report their number.
bool isDrawnOtherwise(int type) {
  constexpr int kinds[] = {18, 19, 21, 22, 23, 24, 26, 27, 28, 33, 34, 35, 36, 37};
  return std::ranges::find(kinds, type) != std::end(kinds);
}

}  // namespace

int dgnUnit(const OdString& label) {
  constexpr std::pair<const wchar_t*, OdDb::UnitsValue> units[] = {
      {L"in", OdDb::kUnitsInches},      {L"\"", OdDb::kUnitsInches},      {L"ft", OdDb::kUnitsFeet},
      {L"'", OdDb::kUnitsFeet},         {L"mi", OdDb::kUnitsMiles},       {L"yd", OdDb::kUnitsYards},
      {L"ui", OdDb::kUnitsMicroinches}, {L"mm", OdDb::kUnitsMillimeters}, {L"cm", OdDb::kUnitsCentimeters},
      {L"m", OdDb::kUnitsMeters},       {L"km", OdDb::kUnitsKilometers},  {L"dm", OdDb::kUnitsDecimeters},
      {L"um", OdDb::kUnitsMicrons}};
  const auto at = std::ranges::find_if(units, [&](const auto& unit) { return equalNoCase(label, unit.first); });
  return at == std::end(units) ? int(OdDb::kUnitsUndefined) : int(at->second);
}

OdString dgnUnitName(const OdString& label) {
  const int unit = dgnUnit(label);
  return unit ? kvedGetUnitsValueString(unit) : OdString(ownUnit);
}

OdString dgnLevelName(int level) { return formatText(L"Level %d", level); }

// Checking against the element's own size keeps a short element from yielding bytes of its
// successor.
uint8_t DesignFile::byteAt(const DgnElement& element, size_t offset) const {
  return offset < element.size ? byteOf(bytes_, element.start + offset) : 0;
}
int DesignFile::shortAt(const DgnElement& element, size_t offset) const {
  return int16_t(byteAt(element, offset) | byteAt(element, offset + 1) << 8);
}

// 32-bit integers are stored with the high word first.
int64_t DesignFile::longAt(const DgnElement& element, size_t offset) const {
  // Within each half the low byte comes first: 01 00 02 00 gives 1 << 16 | 2, which is 65538. The
  // cast to int32_t restores the sign, so FF FF FE FF is -2.
  const auto half = [&](size_t at) { return uint32_t(byteAt(element, at) | byteAt(element, at + 1) << 8); };
  return int32_t(half(offset) << 16 | half(offset + 2));
}

// Floating-point format: sign, 8-bit exponent, and 55-bit fraction with an implicit leading 1.
double DesignFile::doubleAt(const DgnElement& element, size_t offset) const {
  uint64_t bits = 0;
  // The highest word comes first. shortAt returns a signed value; without the cast, a negative
  // word would set all the bits above it.
  for (size_t i = 0; i < 4; ++i) bits = bits << 16 | uint16_t(shortAt(element, offset + 2 * i));
  const int exponent = int(bits >> 55 & 255);
  if (!exponent) return 0;
  const double fraction = double((bits & ((uint64_t(1) << 55) - 1)) | uint64_t(1) << 55);
  // With its leading 1 the fraction is at least 2^55 and below 2^56, so subtracting 56 scales it
  // to between 0.5 and 1; 128 is the bias. For 1.0 the exponent is 129 and the fraction bits are
  // 0: 2^55 * 2^-55.
  return std::ldexp(fraction, exponent - 128 - 56) * (bits >> 63 ? -1 : 1);
}

// Text that starts with FF FD uses two bytes per character, in swapped byte order.
OdString DesignFile::textAt(const DgnElement& element, size_t offset, size_t length) const {
  const bool isWide = byteAt(element, offset) == 0xFF && byteAt(element, offset + 1) == 0xFD;
  std::string letters;
  // After the mark, i ^ 1 reads bytes 3, 2, 5, 4 and so on, which puts the high byte first. Zero
  // bytes are dropped, so 41 00 becomes one letter.
  for (size_t i = isWide ? 2 : 0; i < length; ++i)
    if (const uint8_t letter = byteAt(element, offset + (isWide ? i ^ 1 : i))) letters += char(letter);
  OdString text;
  decodeText(letters, text);
  return text;
}

OdGePoint3d DesignFile::pointAt(const DgnElement& element, size_t offset) const {
  // Flat files store two integers per point; a third would be read from the next field.
  return {double(longAt(element, offset)), double(longAt(element, offset + 4)),
          is3d ? double(longAt(element, offset + 8)) : 0};
}

std::vector<DgnReference> DesignFile::references() const {
  std::vector<DgnReference> found;
  for (const DgnElement& element : elements) {
    if (element.type != DgnElement::kSettings || element.level != DgnElement::kReferenceLevel) continue;
    const auto corner = [&](size_t offset) {
      return OdGeVector3d(double(longAt(element, offset)), double(longAt(element, offset + 4)),
                          double(longAt(element, offset + 8)));
    };
    // The nine values before the scale are stored row by row, so column 1 is read at 208, 232 and
    // 256.
    const double scale = doubleAt(element, 272);
    const auto axis = [&](size_t column) {
      const auto at = [&](size_t row) { return doubleAt(element, 200 + 8 * (3 * row + column)) * scale; };
      return OdGeVector3d(at(0), at(1), at(2));
    };
    OdGeMatrix3d turn;
    turn.setCoordSystem({}, axis(0), axis(1), axis(2));
    // The matrices apply from right to left: the point at 188 moves to zero, is turned and scaled
    // there, then moves to the point at 280. Without the clamp, a negative length would become a
    // huge size_t.
    found.push_back({textAt(element, 38, size_t(std::clamp(shortAt(element, 36), 0, 65))).trim(),
                     OdGeMatrix3d::translation(corner(280)) * turn * OdGeMatrix3d::translation(-corner(188))});
  }
  return found;
}

DesignFile::Result DesignFile::read(const OdString& path) {
  std::string bytes;
  return readFile(path, bytes) ? readBytes(std::move(bytes)) : kMissing;
}

DesignFile::Result DesignFile::readBytes(std::string bytes) {
  bytes_ = std::move(bytes);
  // These bytes are the head of the first element: type 9, with 766 words to follow, 1536 bytes in
  // all. The choice of 3D made here is provisional, as readSettings replaces it.
  const bool isFlat = bytes_.starts_with("\x08\x09\xFE\x02");
  if (!isFlat && !bytes_.starts_with("\xC8\x09\xFE\x02")) return kNotSupported;
  is3d = !isFlat;
  bool hasSettings = false;
  isCutOff = true;
  for (size_t at = 0; at + 2 <= bytes_.size();) {
    if (wordOf(bytes_, at) == 0xFFFF) {
      isCutOff = false;
      break;
    }
    DgnElement element;
    element.start = at;
    // The stored length counts 16-bit words after the first four bytes. Even a length of 0 gives
    // 4, so the loop advances.
    element.size = 4 + 2 * size_t(wordOf(bytes_, at + 2));
    if (at + 4 > bytes_.size() || at + element.size > bytes_.size()) break;
    at += element.size;
    const uint8_t first = byteAt(element, 0), second = byteAt(element, 1);
    element.level = first & 63;
    element.isPart = first & 128;
    element.type = second & 127;
    if (second & 128) continue;  // deleted
    // The low three bits are the style and the rest the weight: 26 gives style 2 and weight 3.
    const int style = byteAt(element, 34);
    element.lineStyle = style & 7;
    element.weight = style >> 3;
    element.color = byteAt(element, 35);
    if (element.type == DgnElement::kDesignSettings && !std::exchange(hasSettings, true)) readSettings(element);
    if (element.type == DgnElement::kSettings && element.level == 1) {
      colors.resize(256);
      // The first entry goes to kGround and the others move down by one, so bytes 41 to 43 hold
      // colour 0.
      for (size_t i = 0; i < 256; ++i)
        for (size_t part = 0; part < 3; ++part)
          colors[i == 0 ? kGround : i - 1][part] = byteAt(element, 38 + 3 * i + part);
    }
    if (element.type <= DgnElement::kText || isDrawnOtherwise(element.type)) elements.push_back(element);
  }
  // The signature ensures that the first element holds the settings, so this fails if the file
  // ends before that element is complete.
  return hasSettings ? kRead : kNotSupported;
}

void DesignFile::readSettings(const DgnElement& element) {
  // Counts below 1 become 1, including the 0 that longAt returns beyond the end.
  unitsPerSub = std::max(1.0, double(longAt(element, 1112)));
  subsPerMaster = std::max(1.0, double(longAt(element, 1116)));
  masterUnit = textAt(element, 1120, 2).trim();
  subUnit = textAt(element, 1122, 2).trim();
  is3d = byteAt(element, 1214) & 64;
  origin = {doubleAt(element, 1240), doubleAt(element, 1248), is3d ? doubleAt(element, 1256) : 0};
}

bool DgnFileInfo::read(const OdString& file) {
  DesignFile design;
  if (design.read(file) != DesignFile::kRead) return false;
  path = file;
  models = {{L"Model", dgnUnitName(design.masterUnit), dgnUnitName(design.subUnit)}};
  std::set<int> usedLevels, usedStyles;
  for (const DgnElement& element : design.elements) {
    // The level of a kSettings element tells its purpose, as kReferenceLevel does, so it must not
    // be listed for mapping.
    if (element.type == DgnElement::kDesignSettings || element.type == DgnElement::kSettings || element.type == 8 ||
        element.type == 10)
      continue;
    usedLevels.insert(element.level);
    usedStyles.insert(element.lineStyle);
  }
  for (int level : usedLevels) levels.push_back(dgnLevelName(level));
  for (int style : usedStyles) lineStyles.push_back(formatText(L"%d", style));
  return true;
}

void reportUnsupportedDgnFile(const OdString& file, bool inMessageBox) {
  const OdString text = formatText(notSupported, displayedPath(file));
  if (inMessageBox)
    KvUiMessageBox(nullptr, text.c_str(), MB_ICONEXCLAMATION);
  else
    kvutPrintf(L"\n%s", text);
}
