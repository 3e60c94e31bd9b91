/*
 * Collects lines, areas, texts and images as parts and writes them as a 32-bit or 16-bit metafile
 * on request. The template write() goes through the parts in drawing order and calls the same set
 * of methods on either Enhanced or Short, so a method added to one is needed in the other as well.
 * Lines, areas and texts create their object, select it, draw, and release it again, which lets
 * every new object reuse index 1. Sizes and record counts are known only at the end, so enhanced()
 * patches them into its header, while placeable() writes the records before the headers.
 */
#include "graphics/metafile_writer.h"

#include <cstring>

#include "core/code_page.h"
#include "core/text_file.h"
#include "graphics/metafile.h"

namespace {

constexpr int nullPen = 5, baseLine = 24;
constexpr int unitsPerInch = 1440;

class Bytes {
 public:
  std::string bytes;
  // Appends the values from left to right without gaps, each as wide as its type. The casts at the
  // calls therefore define the file layout, and removing one can shift all following fields.
  template <class... T>
  Bytes& add(T... values) {
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return *this;
  }
  void setAt(size_t offset, uint32_t value) { std::memcpy(bytes.data() + offset, &value, sizeof value); }
};

// A 24-bit bitmap as both formats contain it: header, then rows from bottom to top, padded to 32 bits. `colorOf`
// returns 0xRRGGBB.
template <class Color>
Bytes bitmap(const Pixels& pixels, Color colorOf) {
  Bytes b;
  b.add(uint32_t(40), int32_t(pixels.width), int32_t(pixels.height), uint16_t(1), uint16_t(24), uint32_t(0));
  // The first field is the size of all rows, each rounded up to 4 bytes. The header is 40 bytes
  // long, which image() of Enhanced relies on.
  b.add(uint32_t((pixels.width * 3 + 3) / 4 * 4 * pixels.height), uint32_t(0), uint32_t(0), uint32_t(0), uint32_t(0));
  for (int y = pixels.height; y-- > 0;) {
    for (int x = 0; x < pixels.width; ++x) {
      const uint32_t color = colorOf(pixels.at(x, y));
      // Blue comes first in the file, and it is the lowest byte of the color.
      b.add(uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16));
    }
    // A row has 3 * width bytes, and adding width % 4 always makes that divisible by 4. A width of
    // 5 gives 15 + 1 = 16, a width of 2 gives 6 + 2 = 8.
    b.bytes.append(size_t(pixels.width % 4), '\0');
  }
  return b;
}

// Transparent images are written twice: a mask that clears the visible pixels, then the image. Programs that support
// only plain copying show white instead of transparency.
template <class Form, class Part>
void writeImage(Form& out, const Part& part) {
  constexpr uint32_t copy = 0x00CC0020, add = 0x00EE0086, common = 0x008800C6, white = 0xFFFFFF;
  const auto isClear = [](uint32_t argb) { return argb >> 24 < 16; };
  // Blends with white, assuming that the color is already multiplied by its opacity. With an
  // opacity of 128, a channel of 64 becomes 64 + 127 = 191. No channel may exceed the opacity, or
  // the sum would carry into the next one.
  const auto onPaper = [&](uint32_t argb) { return isClear(argb) ? white : argb + (255 - (argb >> 24)) * 0x10101; };
  const bool hasHoles = std::ranges::any_of(part.pixels.argb, isClear);
  // Where the image is clear, the mask is 0 and the picture is white, so OR and then AND leave the
  // background as it was. Elsewhere OR makes the background white, and AND then leaves exactly the
  // image color. The mask must be drawn first.
  if (hasHoles) out.image(part, add, bitmap(part.pixels, [&](uint32_t argb) { return isClear(argb) ? 0 : white; }));
  out.image(part, hasHoles ? common : copy, bitmap(part.pixels, onPaper));
}

// Writes enhanced (32-bit) records. The class Short below writes the 16-bit ones.
class Enhanced {
 public:
  Bytes file;
  uint32_t count = 0;

  void record(int type, const Bytes& values) {
    std::string padded = values.bytes;
    while (padded.size() % 4) padded += '\0';
    // The stored size includes the padding and the 8 bytes of type and size.
    file.add(uint32_t(type), uint32_t(padded.size() + 8));
    file.bytes += padded;
    ++count;
  }
  template <class... T>
  void record(int type, T... values) {
    record(type, Bytes().add(int32_t(values)...));
  }
  void pen(int style, int width, COLORREF color) {
    record(EMR_CREATEPEN, 1, style, width, 0, color);
    use();
  }
  void brush(COLORREF color) {
    record(EMR_CREATEBRUSHINDIRECT, 1, 0, color, 0);
    use();
  }
  void use() { record(EMR_SELECTOBJECT, 1); }
  void fillRule(int rule) { record(EMR_SETPOLYFILLMODE, rule); }
  // The highest bit tells stock objects from those created in the file.
  void useStock(int stock) { record(EMR_SELECTOBJECT, int32_t(0x80000000u | unsigned(stock))); }
  // The stock object must be of the same kind as the one to delete, so that it takes its place in
  // the selection before index 1 is freed.
  void release(int stock) {
    useStock(stock);
    record(EMR_DELETEOBJECT, 1);
  }
  void line(const std::vector<CPoint>& points) {
    Bytes b;
    b.add(int64_t(0), int64_t(0), uint32_t(points.size()));
    // Coordinates are stored in 16 bits, so they have to be between -32768 and 32767.
    for (CPoint p : points) b.add(int16_t(p.x), int16_t(p.y));
    record(EMR_POLYLINE16, b);
  }
  void area(const std::vector<std::vector<CPoint>>& figures) {
    Bytes b, counts, points;
    for (const auto& figure : figures) {
      counts.add(uint32_t(figure.size()));
      for (CPoint p : figure) points.add(int16_t(p.x), int16_t(p.y));
    }
    // A point takes 4 bytes, which gives the total. All counts must come before the first point,
    // so the two are collected separately.
    b.add(int64_t(0), int64_t(0), uint32_t(figures.size()), uint32_t(points.bytes.size() / 4));
    b.bytes += counts.bytes + points.bytes;
    record(EMR_POLYPOLYGON16, b);
  }
  // The second parameter isn't needed here, but Short::font() chooses the character set by it, and
  // write() calls both in the same way.
  void font(const MetafileWriter::Lettering& l, const OdString&) {
    Bytes b;
    const int32_t angle = int32_t(std::lround(l.angle * 10));
    // A negative height means the height of the letters without the internal leading. The angle is
    // in tenths of a degree, so 45 degrees become 450.
    b.add(int32_t(1), int32_t(-l.height), int32_t(0), angle, angle, int32_t(l.bold ? 700 : 400));
    b.add(uint8_t(l.italic), uint8_t(0), uint8_t(0), uint8_t(1), uint32_t(0));
    // At most 31 letters are used, so the name always ends with a zero.
    for (size_t i = 0; i < 32; ++i) b.add(uint16_t(i < l.face.size() && i < 31 ? l.face[i] : 0));
    record(EMR_EXTCREATEFONTINDIRECTW, b);
    use();
    record(EMR_SETTEXTCOLOR, l.color);
  }
  void text(CPoint at, const OdString& text) {
    Bytes b;
    b.add(int64_t(0), int64_t(0), int32_t(1), 1.f, 1.f, int32_t(at.x), int32_t(at.y), int32_t(text.size()),
          int32_t(76));
    b.add(int32_t(0), int64_t(0), int64_t(0), int32_t(0));
    for (wchar_t c : text) b.add(uint16_t(c));
    record(EMR_EXTTEXTOUTW, b);
  }
  template <class Part>
  void image(const Part& part, uint32_t operation, const Bytes& bitmap) {
    // The fixed fields take 80 bytes including type and size. The bitmap header follows at 80 and
    // its pixels at 80 + 40 = 120.
    constexpr int recordHead = 80, bitmapHead = 40;
    const CPoint at = part.figures[0][0];
    Bytes b;
    b.add(int64_t(0), int64_t(0), int32_t(at.x), int32_t(at.y), int32_t(0), int32_t(0), int32_t(part.pixels.width),
          int32_t(part.pixels.height), int32_t(recordHead), int32_t(bitmapHead), int32_t(recordHead + bitmapHead),
          int32_t(bitmap.bytes.size() - bitmapHead), int32_t(0), operation, int32_t(part.size.cx),
          int32_t(part.size.cy));
    b.bytes += bitmap.bytes;
    record(EMR_STRETCHDIBITS, b);
  }
};

OdString pageOf(const MetafileCharset& charset) { return formatText(L"ANSI_%d", charset.page); }

// The character set that contains all letters of the text; null if there is none.
const MetafileCharset* charsetFor(const OdString& text) {
  // Several pages may contain the text. The order of the table decides then, and 1252 is tried
  // first.
  for (const MetafileCharset& each : metafileCharsets) {
    bool hasAll = false;
    inCodePage(text, pageOf(each), &hasAll);
    if (hasAll) return &each;
  }
  return nullptr;
}

class Short {
 public:
  Bytes file;
  uint32_t largest = 0;

  void record(int function, const Bytes& values) {
    // Sizes count 16-bit words, and 3 of them are the size and function themselves. With 5 bytes
    // of values this gives 3 + 3 = 6 words, including one byte of padding.
    const uint32_t words = uint32_t(3 + (values.bytes.size() + 1) / 2);
    largest = std::max(largest, words);
    file.add(words, uint16_t(function));
    file.bytes += values.bytes;
    if (values.bytes.size() % 2) file.bytes += '\0';
  }
  template <class... T>
  void record(int function, T... values) {
    record(function, Bytes().add(int16_t(values)...));
  }
  // Index 0 contains a permanent object, so each new one gets index 1.
  void pen(int style, int width, COLORREF color) {
    record(0x02FA, Bytes().add(int16_t(style), int16_t(width), int16_t(0), color));
    use();
  }
  void brush(COLORREF color) {
    record(0x02FC, Bytes().add(int16_t(0), color, int16_t(0)));
    use();
  }
  void use() { record(0x012D, 1); }
  void fillRule(int rule) { record(0x0106, rule); }
  // The 16-bit format has no stock objects, so the argument is ignored and the invisible pen at
  // index 0 is selected. After a line, this keeps the next area without an outline.
  void useStock(int) { record(0x012D, 0); }
  void release(int stock) {
    useStock(stock);
    record(0x01F0, 1);
  }
  void line(const std::vector<CPoint>& points) {
    Bytes b;
    b.add(int16_t(points.size()));
    for (CPoint p : points) b.add(int16_t(p.x), int16_t(p.y));
    record(0x0325, b);
  }
  void area(const std::vector<std::vector<CPoint>>& figures) {
    Bytes b, points;
    b.add(int16_t(figures.size()));
    for (const auto& figure : figures) {
      b.add(int16_t(figure.size()));
      for (CPoint p : figure) points.add(int16_t(p.x), int16_t(p.y));
    }
    b.bytes += points.bytes;
    record(0x0538, b);
  }
  void font(const MetafileWriter::Lettering& l, const OdString& text) {
    // Text and font name have to share one code page, so both are tested together. If no page has
    // all letters, 936 is used.
    const MetafileCharset* known = charsetFor(text + l.face);
    const MetafileCharset charset = known ? *known : MetafileCharset{134, 936};
    // text() encodes with this page, so it must be called after font().
    page_ = pageOf(charset);
    Bytes b;
    const int16_t angle = int16_t(std::lround(l.angle * 10));
    b.add(int16_t(-l.height), int16_t(0), angle, angle, int16_t(l.bold ? 700 : 400), uint8_t(l.italic), uint8_t(0));
    b.add(uint8_t(0), uint8_t(charset.charset), uint32_t(0));
    b.bytes += inCodePage(l.face, page_) + '\0';
    record(0x02FB, b);
    use();
    record(0x0209, Bytes().add(l.color));
  }
  void text(CPoint at, const OdString& text) {
    const std::string letters = inCodePage(text, page_);
    Bytes b;
    // This is the number of bytes, not letters; in a code page such as 932 a letter can take two.
    // The padding isn't counted.
    b.add(int16_t(letters.size()));
    b.bytes += letters + std::string(letters.size() % 2, '\0');
    b.add(int16_t(at.y), int16_t(at.x));
    record(0x0521, b);
  }
  template <class Part>
  void image(const Part& part, uint32_t operation, const Bytes& bitmap) {
    const CPoint at = part.figures[0][0];
    Bytes b;
    // The parameters are in reverse order compared with the enhanced record: height before width
    // and y before x, with the position last.
    b.add(operation, int16_t(0), int16_t(part.pixels.height), int16_t(part.pixels.width), int16_t(0), int16_t(0),
          int16_t(part.size.cy), int16_t(part.size.cx), int16_t(at.y), int16_t(at.x));
    b.bytes += bitmap.bytes;
    record(0x0F43, b);
  }

 private:
  OdString page_;  // of the current font
};

constexpr int noPen = 8;  // otherwise the areas would get black outlines

template <class Form, class Parts>
void write(Form& out, const Parts& parts) {
  using Part = typename Parts::value_type;
  out.useStock(noPen);
  bool nonZero = false;
  for (const auto& part : parts) {
    switch (part.kind) {
      case Part::kLine:
        out.pen(0, part.width, part.color);
        out.line(part.figures[0]);
        out.release(noPen);
        break;
      case Part::kArea:
        // The rule is written only when it changes. It starts as alternate, so the areas false,
        // true, true, false produce one record before the second and one before the fourth.
        if (std::exchange(nonZero, part.nonZero) != part.nonZero) out.fillRule(part.nonZero ? 2 : 1);
        out.brush(part.color);
        out.area(part.figures);
        out.release(5);
        break;
      case Part::kText:
        out.font(part.lettering, part.text);
        out.text(part.figures[0][0], part.text);
        out.release(13);
        break;
      case Part::kImage:
        writeImage(out, part);
        break;
    }
  }
}

}  // namespace

void MetafileWriter::polyline(const std::vector<CPoint>& points, COLORREF color, int width) {
  // A single point makes no line and is left out.
  if (points.size() > 1) parts_.push_back({Part::kLine, {points}, color, width});
}
void MetafileWriter::polygons(const std::vector<std::vector<CPoint>>& figures, COLORREF fill, bool nonZero) {
  if (!figures.empty()) parts_.push_back({Part::kArea, figures, fill, 0, {}, {}, {}, {}, nonZero});
}
void MetafileWriter::text(CPoint at, std::wstring_view text, const Lettering& lettering) {
  if (!text.empty()) parts_.push_back({Part::kText, {{at}}, lettering.color, 0, OdString(text), lettering});
}

bool MetafileWriter::hasPageFor(std::wstring_view text, std::wstring_view face) {
  // If this is false, the 16-bit file can't represent all letters, because even the fallback page
  // in Short::font() lacks some.
  return charsetFor(OdString(text) + OdString(face));
}
void MetafileWriter::image(CPoint upperLeft, CSize size, Pixels pixels) {
  if (!pixels.isEmpty()) parts_.push_back({Part::kImage, {{upperLeft}}, 0, 0, {}, {}, size, std::move(pixels)});
}

std::string MetafileWriter::enhanced() const {
  Enhanced out;
  const int millimetres = 2540, cx = size_.cx, cy = size_.cy;
  Bytes header;
  header.add(int32_t(0), int32_t(0), int32_t(cx), int32_t(cy));
  // The frame is in hundredths of a millimetre, so 1440 units become 2540. The product is computed
  // in 64 bits because it exceeds 32 bits from about 845000 units on.
  header.add(int32_t(0), int32_t(0), int32_t(int64_t(cx) * millimetres / unitsPerInch),
             int32_t(int64_t(cy) * millimetres / unitsPerInch));
  // The two zeros after the version are the file size at byte 48 and the record count at byte 52,
  // filled in below. The 2 is the number of object indexes, including the reserved index 0.
  header.add(uint32_t(0x464D4520), uint32_t(0x10000), uint32_t(0), uint32_t(0), uint16_t(2), uint16_t(0));
  header.add(uint32_t(0), uint32_t(0), uint32_t(0));
  header.add(int32_t(cx), int32_t(cy), int32_t(cx * 25.4 / unitsPerInch), int32_t(cy * 25.4 / unitsPerInch));
  out.record(EMR_HEADER, header);
  out.record(EMR_SETMAPMODE, 8);
  out.record(EMR_SETWINDOWEXTEX, cx, cy);
  out.record(EMR_SETVIEWPORTEXTEX, cx, cy);
  out.record(EMR_SETBKMODE, 1);
  out.record(EMR_SETTEXTALIGN, baseLine);
  write(out, parts_);
  // The last value repeats the size of this record: 8 bytes of head and three values of 4 bytes.
  out.record(EMR_EOF, 0, 0, 20);
  // Must come after the last record, since both numbers include the header and the end record.
  out.file.setAt(48, uint32_t(out.file.bytes.size()));
  out.file.setAt(52, out.count);
  return out.file.bytes;
}

std::string MetafileWriter::placeable() const {
  Short records;
  records.record(0x0103, 8);
  records.record(0x020C, size_.cy, size_.cx);
  records.record(0x0102, 1);
  records.record(0x012E, baseLine);
  records.record(0x02FA, Bytes().add(int16_t(nullPen), int16_t(0), int16_t(0), COLORREF(0)));  // occupies index 0
  write(records, parts_);
  // A record without values and with function 0 marks the end. It is 3 words long.
  records.record(0);

  Bytes file;
  // The size has to fit into 16 bits, which allows 32767 units or about 22.7 inches.
  file.add(uint32_t(0x9AC6CDD7), uint16_t(0), int16_t(0), int16_t(0), int16_t(size_.cx), int16_t(size_.cy),
           uint16_t(unitsPerInch), uint32_t(0));
  uint16_t sum = 0;
  for (size_t i = 0; i < 20; i += 2) {
    uint16_t word;
    std::memcpy(&word, file.bytes.data() + i, 2);
    sum ^= word;
  }
  file.add(sum);
  // The header proper is 9 words long, and the total size includes it but not the placeable
  // header. The 2 counts the object indexes 0 and 1.
  file.add(uint16_t(1), uint16_t(9), uint16_t(0x300), uint32_t(9 + records.file.bytes.size() / 2), uint16_t(2),
           records.largest, uint16_t(0));
  return file.bytes + records.file.bytes;
}
