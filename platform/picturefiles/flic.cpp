// Animations with 256 colours (.fli, .flc), of which the first frame is shown.
#include "picturefiles/own_formats.h"

namespace {

constexpr size_t headerSize = 128;

// Reads little-endian numbers; 0 beyond the end.
struct Reader {
  std::string_view rest;

  std::string_view take(size_t size) { return takeFront(rest, size); }
  int byte() {
    const std::string_view taken = take(1);
    return taken.empty() ? 0 : uint8_t(taken[0]);
  }
  int word() {
    const int low = byte();
    return low | byte() << 8;
  }
  uint32_t number() {
    const uint32_t low = uint32_t(word());
    return low | uint32_t(word()) << 16;
  }
};

struct Frame {
  int width, height;
  std::vector<uint8_t> indices = std::vector<uint8_t>(size_t(width) * size_t(height));
  std::array<uint8_t, 768> colors{};

  void readChunk(int kind, Reader data);
  void readColors(Reader data, int brightest);
  void readRuns(Reader& data, int y, int& x, bool isRunPositive, int unit);
  void readWordChanges(Reader data);
  void set(int x, int y, int index) {
    if (x < width && y < height) indices[size_t(y) * size_t(width) + size_t(x)] = uint8_t(index);
  }
};

void Frame::readColors(Reader data, int brightest) {
  size_t color = 0;
  for (int packets = data.word(); packets > 0 && !data.rest.empty(); --packets) {
    color += size_t(data.byte());
    const int count = data.byte();
    for (int i = 0; i < 3 * (count ? count : 256); ++i) {
      const int value = std::min(data.byte(), brightest) * 255 / brightest;
      if (color * 3 + size_t(i) < colors.size()) colors[color * 3 + size_t(i)] = uint8_t(value);
    }
    color += size_t(count ? count : 256);
  }
}

// One packet: a count whose sign says whether the next pixel (unit 1) or pair of pixels (2) is repeated.
void Frame::readRuns(Reader& data, int y, int& x, bool isRunPositive, int unit) {
  const int count = int8_t(data.byte());
  const bool isRun = count && isRunPositive == (count > 0);
  Reader repeated{data.take(isRun ? size_t(unit) : size_t(std::abs(count) * unit))};
  for (int i = 0; i < std::abs(count); ++i) {
    Reader run = repeated;
    for (int part = 0; part < unit; ++part) set(x++, y, (isRun ? run : repeated).byte());
  }
}

void Frame::readWordChanges(Reader data) {
  int y = 0;
  for (int lines = data.word(); lines > 0 && y < height && !data.rest.empty();) {
    const int word = data.word();
    if (word >= 0xC000) {
      y += 0x10000 - word;
    } else if (word >= 0x8000) {
      set(width - 1, y, word & 0xFF);
    } else {
      int x = 0;
      for (int packets = word; packets > 0 && !data.rest.empty(); --packets) {
        x += data.byte();
        readRuns(data, y, x, false, 2);
      }
      ++y;
      --lines;
    }
  }
}

void Frame::readChunk(int kind, Reader data) {
  enum { kColors = 4, kWordChanges = 7, kDarkColors = 11, kByteChanges = 12, kRuns = 15, kPlain = 16 };
  if (kind == kColors) readColors(data, 255);
  if (kind == kDarkColors) readColors(data, 63);
  if (kind == kWordChanges) readWordChanges(data);
  if (kind == kByteChanges) {
    int y = data.word();
    for (int lines = data.word(); lines > 0 && !data.rest.empty(); --lines, ++y) {
      int x = 0;
      for (int packets = data.byte(); packets > 0; --packets) {
        x += data.byte();
        readRuns(data, y, x, false, 1);
      }
    }
  }
  for (int y = 0; kind == kRuns && y < height && !data.rest.empty(); ++y) {
    data.byte();  // number of packets, which is too small for wide images
    for (int x = 0; x < width && !data.rest.empty();) readRuns(data, y, x, true, 1);
  }
  if (kind == kPlain) std::ranges::copy(data.take(indices.size()), indices.begin());
}

bool isFlic(std::string_view file) {
  constexpr int fli = 0xAF11, flc = 0xAF12;
  Reader header{file};
  header.number();
  const int mark = header.word();
  return file.size() > headerSize && (mark == fli || mark == flc);
}

bool readFlic(std::string_view file, int& width, int& height, ImageInfo& info, Pixels* pixels) {
  constexpr int frameMark = 0xF1FA, chunkHeader = 6;
  Reader header{file.substr(8)};
  width = header.word();
  height = header.word();
  info = {L"flic", 8, 0, 0};
  constexpr double harmless = 4e6, longestRun = 127;
  if (!width || !height || double(width) * height > harmless + longestRun * double(file.size())) return false;
  if (!pixels) return true;
  Reader chunks{file.substr(headerSize)};
  const auto next = [](Reader& from, int& kind) {
    const uint32_t size = from.number();
    kind = from.word();
    return Reader{from.take(std::max<uint32_t>(size, chunkHeader) - chunkHeader)};
  };
  int kind = 0;
  Reader first{};
  while (!chunks.rest.empty() && kind != frameMark) first = next(chunks, kind);
  if (kind != frameMark) return false;
  Frame frame{width, height};
  constexpr size_t restOfFrameHeader = 10;
  for (first.take(restOfFrameHeader); !first.rest.empty();) {
    const Reader chunk = next(first, kind);
    frame.readChunk(kind, chunk);
  }
  PictureRows rows(width, height);
  std::vector<uint8_t> row(size_t(width) * 4, 255);
  for (size_t y = 0; y < size_t(height); ++y) {
    for (size_t x = 0; x < size_t(width); ++x)
      std::copy_n(&frame.colors[3 * size_t(frame.indices[y * size_t(width) + x])], 3, &row[4 * x]);
    rows.add(row.data());
  }
  *pixels = rows.take();
  return true;
}

}  // namespace

const OwnFormat flicFormat{isFlic, readFlic};
