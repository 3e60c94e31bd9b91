#include "database/files/dwg_solids.h"

namespace {

// Text form of a body, split into blocks.
void readText(DwgSource& source, bool isWanted) {
  std::string text;
  while (const int32_t size = source.data.shortInt32()) {
    if (size < 0 || size_t(size) > source.data.left() / 8) return source.data.skip(SIZE_MAX);
    const size_t before = text.size();
    text.resize(before + size_t(size));
    source.data.bytes(text.data() + before, size_t(size));
  }
  if (!isWanted) return;
  while (text.ends_with('\n') || text.ends_with('\r')) text.pop_back();
  char* at = source.groups.room(text.size());
  std::ranges::copy(text, at);
  for (std::string_view rest(at, text.size()); !rest.empty();) {
    std::string_view line = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(rest.size(), line.size() + 1));
    if (line.ends_with('\r')) line.remove_suffix(1);
    source.groups.text(1, line);
  }
}

// Binary form of a body. Its size isn't stored, so it ends with its last record.
void readBinary(DwgSource& source, bool isWanted) {
  constexpr std::string_view ends[] = {
      "\x0E\x03"
      "End\x0E\x02"
      "of\x0E\x04"
      "ACIS\x0D\x04"
      "data",
      "\x0E\x03"
      "End\x0E\x02"
      "of\x0E\x03"
      "ASM\x0D\x04"
      "data"};
  BitInput rest = source.data;
  const size_t most = rest.left() / 8;
  char* const bytes = source.groups.room(most);
  rest.bytes(bytes, most);
  size_t size = most;
  for (std::string_view end : ends) {
    const size_t at = std::string_view(bytes, most).find(end);
    if (at != std::string_view::npos) size = std::min(size, at + end.size());
  }
  source.data.skip(8 * size);
  if (isWanted) source.groups.bytes(310, {bytes, size});
}

int readBody(DwgSource& source, bool isWanted) {
  source.data.bit();
  const int form = source.data.shortInt16();
  if (form == dwg::kTextBody)
    readText(source, isWanted);
  else
    readBinary(source, isWanted);
  return form;
}

}  // namespace

int dwg::body(DwgReader& f) {
  DwgSource& source = f.source;
  if (!source.hasBodyApart) return f.bit() ? kNoBody : readBody(source, true);
  const std::string_view body = source.records.bodyOf(source.handle);
  if (!body.empty()) source.groups.bytes(310, body);
  return kBinaryBody;
}

void dwg::secondBody(DwgReader& f) {
  if (!f.bit()) readBody(f.source, false);
}

void dwg::secondBody(DwgWriter& f) { f.object.data.bit(true); }  // there is none

static bool isApart(const DwgWriter& f) { return f.object.drawing.hasDataApart(f.object.from.handle); }

int dwg::body(DwgWriter& f) {
  if (isApart(f)) return kBinaryBody;
  BitOutput& data = f.object.data;
  if (f.object.from.find(310, "AcDbModelerGeometry")) {
    data.bit(false);
    data.bit(true);
    data.shortInt16(kBinaryBody);
    while (const DxfItem* piece = f.next(310)) data.bytes(textOf(*piece));
    return kBinaryBody;
  }
  std::string lines;
  for (const DxfItem& item : f.object.from.items) {
    if (item.group != 1 && item.group != 3) continue;
    if (item.group == 1 && !lines.empty()) lines += "\r\n";
    lines += textOf(item);
  }
  data.bit(lines.empty());
  if (lines.empty()) return kNoBody;
  lines += "\r\n";
  data.bit(true);
  data.shortInt16(kTextBody);
  constexpr size_t largest = 4096;
  for (std::string_view rest = lines; !rest.empty();) {
    // Blocks end at line ends, since some readers add a line break after each block.
    const size_t lineEnd = rest.substr(0, largest).rfind('\n');
    const std::string_view block = rest.substr(0, lineEnd == rest.npos ? largest : lineEnd + 1);
    data.shortInt32(int64_t(block.size()));
    data.bytes(block);
    rest.remove_prefix(block.size());
  }
  data.shortInt32(0);
  return kTextBody;
}

static void passWires(DwgReader& f) {
  for (int wires = f.count(); f.more(wires);) {
    f.byte(), f.int32(), f.int16(), f.int32();
    for (int points = f.count(); f.more(points);) f.point();
    if (!f.bit()) continue;
    for (int axes = 5; f.more(axes);) f.point();
    f.bit(), f.bit(), f.bit();
  }
}

void dwg::wireframe(DwgReader& f) {
  if (!f.bit()) return;
  if (f.bit()) f.point();
  f.int32();
  if (!f.bit()) return;
  passWires(f);
  for (int silhouettes = f.count(); f.more(silhouettes);) {
    f.int32(), f.point(), f.point(), f.point(), f.bit();
    if (f.bit()) passWires(f);
  }
}

// Some readers need a wireframe if the body is stored in another section, even an empty one.
void dwg::wireframe(DwgWriter& f) {
  enum { kLine = 1, kByLayer = 256 };
  constexpr std::string_view wires = "Wires";
  const BufferedObject& from = f.object.from;
  BitOutput& data = f.object.data;
  const bool isKnown = from.find(91, wires) || isApart(f);
  data.bit(isKnown);
  if (!isKnown) return;
  f.later([&] {
    f.subclass(wires);
    data.bit(true), f.point(10), f.int32(91);
    data.bit(true);
    for (int left = f.countOf(70); f.more(left);) {
      const int points = f.byte(70) == kLine ? 2 : 3;
      data.shortInt32(-f.wholeOf(90, 0));  // number of the face
      data.shortInt16(from.integer(62, kByLayer, "AcDbEntity"));
      data.shortInt32(-1);
      data.shortInt32(points);
      for (int i = 0; i < points; ++i) f.point(11);
      data.bit(false);  // no transformation
    }
    data.shortInt32(0);  // no silhouettes
  });
}

// The identifier of a solid, such as {7CF5F000-46FC-4A48-BEEF-14B47A01FB47}.
void dwg::identifier(DwgWriter& f) {
  BitOutput& data = f.object.data;
  std::string digits;
  std::ranges::copy_if(f.textAt(2), std::back_inserter(digits), [](char c) { return std::isxdigit(uint8_t(c)); });
  const bool isNamed = digits.size() == 32 && digits.find_first_not_of('0') != digits.npos;
  if (!isNamed) digits.assign(32, '0');
  const auto number = [&](size_t at, size_t length) {
    return int64_t(std::strtoul(digits.substr(at, length).c_str(), nullptr, 16));
  };
  data.bit(isNamed);
  data.shortInt32(int32_t(number(0, 8)));
  data.shortInt16(int16_t(number(8, 4)));
  data.shortInt16(int16_t(number(12, 4)));
  for (size_t at = 16; at < digits.size(); at += 2) data.byte(unsigned(number(at, 2)));
  data.shortInt32(0);
}

void dwg::identifier(DwgReader& f) {
  BitInput& data = f.source.data;
  const bool isNamed = data.bit();
  uint32_t first = uint32_t(data.shortInt32());
  uint16_t parts[2] = {};
  for (uint16_t& part : parts) part = uint16_t(data.shortInt16());
  uint8_t rest[8] = {};
  for (uint8_t& byte : rest) byte = data.byte();
  data.shortInt32();
  if (!isNamed) return;
  constexpr size_t size = 39;
  char* const name = f.source.groups.room(size);
  std::snprintf(name, size, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", first, parts[0], parts[1], rest[0],
                rest[1], rest[2], rest[3], rest[4], rest[5], rest[6], rest[7]);
  f.source.groups.text(2, {name, size - 1});
}

namespace {

void matrix(DwgReader& f, int group) {
  for (int left = 16; f.more(left);) f.real(group);
}

// The profile curve, stored like an entity.
void profile(DwgReader& f, int kindGroup = 90) {
  f.int32(kindGroup);
  const int bits = f.int32(90);
  f.bytes(310, bits / 8);
}

// Sweep options. In DXF they follow the profile.
void sweep(DwgReader& f) {
  f.later([&] { f.real(42), f.real(43), f.real(44), f.real(45), f.real(48), f.real(49); }, 1);
  f.later([&] { f.bit(290), f.int16(70), f.int16(71), f.bit(292), f.bit(293), f.bit(294); }, 3);
  f.later([&] { f.point(11); }, 5);
  f.later([&] { f.bit(295), f.bit(296); }, 4);
  f.later([&] { matrix(f, 46), matrix(f, 47); }, 2);
}

}  // namespace

void dwg::extrudedSurface(DwgReader& f) {
  surface(f), f.subclass("AcDbExtrudedSurface"), sweep(f);
  f.later([&] { f.point(10), matrix(f, 40); });
  profile(f);
}

void dwg::sweptSurface(DwgReader& f) {
  surface(f), f.subclass("AcDbSweptSurface"), sweep(f);
  f.later([&] { matrix(f, 40), matrix(f, 41); });
  profile(f), profile(f, 91);
}

void dwg::revolvedSurface(DwgReader& f) {
  surface(f), f.subclass("AcDbRevolvedSurface");
  f.later([&] { f.real(43), f.real(44), f.real(45), f.real(46), f.bit(290), f.bit(291); }, 1);
  f.later([&] { f.point(10), f.point(11), f.real(40), f.real(41), matrix(f, 42); });
  profile(f);
}

void dwg::loftedSurface(DwgReader& f) {
  surface(f), f.subclass("AcDbLoftedSurface"), matrix(f, 40);
  int curves = f.count();
  f.int32(), f.bit();
  f.later([&] {
    f.constant(70, 0), f.real(41), f.real(42), f.real(43), f.real(44);
    for (int group = 290; group < 298; ++group) f.bit(group);
  });
  f.int32();
  while (f.more(curves)) profile(f);
}

void dwg::nurbSurface(DwgReader& f) {
  surface(f);
  if (!f.since(OdDb::k2013)) return;
  f.subclass("AcDbNurbSurface"), f.int16(170), f.bit(290), f.point(10), f.point(11), f.point(12), f.point(13);
}
