#include "database/files/packed_format.h"

#include <zlib.h>

#include <istream>

namespace {

// Begins with a byte outside ASCII and holds line ends, so that a transfer as text is noticed.
constexpr std::string_view fileMark("\x8DTVX\r\n\x1A\n", 8);
constexpr uint16_t formatNumber = 1;
constexpr size_t usualBlock = 1 << 16;  // so much is lost where a file is damaged
// Reading needs at most so many times the memory that the file takes: what packs better is stored as it is.
constexpr size_t bestRatio = 32;

enum Kind { kInteger, kReal, kPoint2, kPoint3, kFlatPoint3, kText, kWord, kBytes, kHandle };
constexpr int kindBits = 4;

struct FileHead {
  char mark[8];
  uint16_t format, version;
  uint32_t thumbnail;  // bytes that follow
  uint64_t handleSeed;
};
struct BlockHead {
  uint32_t size, packed, checksum;  // equal sizes: not packed; both zero: the end of the file
};

template <class T>
void appendRaw(std::string& out, const T& value) {
  out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

void appendNumber(std::string& out, uint64_t value) {
  for (; value >= 128; value >>= 7) out += char(value | 128);
  out += char(value);
}

uint32_t checksum(std::string_view data) {
  return uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(data.data()), data.size()));
}

bool readHead(std::string_view data, FileHead& head) {
  if (!PackedInput::isDrawing(data) || data.size() < sizeof head) return false;
  std::memcpy(&head, data.data(), sizeof head);
  return data.size() - sizeof head >= head.thumbnail;
}

}  // namespace

PackedOutput::PackedOutput(OdDb::DwgVersion version, std::span<const uint8_t> thumbnail) {
  FileHead head{{}, formatNumber, uint16_t(version), uint32_t(thumbnail.size()), 0};
  fileMark.copy(head.mark, sizeof head.mark);
  appendRaw(file_, head);
  file_.append(thumbnail.begin(), thumbnail.end());
}

void PackedOutput::key(int group, int kind) { appendNumber(block_, uint64_t(group) << kindBits | kind); }
void PackedOutput::number(uint64_t value) { appendNumber(block_, value); }

void PackedOutput::text(int group, std::wstring_view value) {
  key(group, kText);
  const std::string bytes = utf8(value);
  number(bytes.size());
  block_ += bytes;
}

void PackedOutput::word(int group, std::string_view value) {
  if (group == 0 && block_.size() >= usualBlock) closeBlock();
  auto at = words_.find(value);
  if (at == words_.end()) {
    at = words_.emplace(value, words_.size()).first;
    appendNumber(wordList_, value.size());
    wordList_ += value;
  }
  key(group, kWord);
  number(at->second);
}

void PackedOutput::integer(int group, int64_t value) {
  key(group, kInteger);
  number(uint64_t(value) << 1 ^ uint64_t(value >> 63));  // small negative numbers stay short
}

void PackedOutput::real(int group, double value) {
  key(group, kReal);
  appendRaw(block_, value);
}

void PackedOutput::point(int group, const double* axes, int count) {
  const bool isFlat = count == 3 && axes[2] == 0;
  key(group, isFlat ? kFlatPoint3 : count == 3 ? kPoint3 : kPoint2);
  for (int i = 0; i < (isFlat ? 2 : count); ++i) appendRaw(block_, axes[i]);
}

void PackedOutput::handle(int group, uint64_t value) { key(group, kHandle), number(value); }

void PackedOutput::bytes(int group, std::span<const uint8_t> value) {
  key(group, kBytes);
  number(value.size());
  block_.append(value.begin(), value.end());
}

void PackedOutput::closeBlock() {
  std::string all;
  appendNumber(all, words_.size());
  all += wordList_;
  all += block_;
  std::string packed(compressBound(all.size()), '\0');
  uLongf size = packed.size();
  const int result = compress2(reinterpret_cast<Bytef*>(packed.data()), &size,
                               reinterpret_cast<const Bytef*>(all.data()), all.size(), Z_BEST_SPEED);
  if (result == Z_OK && size < all.size() && size * bestRatio >= all.size()) {
    packed.resize(size);
  } else {
    packed = all;
  }
  appendRaw(file_, BlockHead{uint32_t(all.size()), uint32_t(packed.size()), checksum(packed)});
  file_ += packed;
  block_.clear(), wordList_.clear(), words_.clear();
}

const std::string& PackedOutput::finish(uint64_t handleSeed) {
  std::memcpy(file_.data() + offsetof(FileHead, handleSeed), &handleSeed, sizeof handleSeed);
  if (!block_.empty()) closeBlock();
  appendRaw(file_, BlockHead{});
  return file_;
}

PackedInput::PackedInput(std::string_view data) : data_(data) {
  FileHead head;
  if (!readHead(data, head) || head.format > formatNumber) {
    isAtEnd_ = true;
    fail();
    return;
  }
  version_ = OdDb::DwgVersion(head.version);
  handleSeed_ = head.handleSeed;
  at_ = sizeof head + head.thumbnail;
}

bool PackedInput::isDrawing(std::string_view firstBytes) { return firstBytes.starts_with(fileMark); }

std::vector<uint8_t> PackedInput::thumbnail(std::istream& file) {
  FileHead head;
  std::vector<uint8_t> bitmap;
  if (!file.read(reinterpret_cast<char*>(&head), sizeof head) || !isDrawing({head.mark, sizeof head.mark}))
    return bitmap;
  // Read piece by piece: the length may be a damaged one.
  for (uint32_t left = head.thumbnail; left && file;) {
    char piece[4096];
    file.read(piece, std::min<uint32_t>(left, sizeof piece));
    bitmap.insert(bitmap.end(), piece, piece + file.gcount());
    left -= uint32_t(file.gcount());
  }
  if (bitmap.size() != head.thumbnail) bitmap.clear();
  return bitmap;
}

OdString PackedInput::place() const { return formatText(L"byte %d", at_); }

bool PackedInput::openBlock() {
  BlockHead head;
  block_.clear(), inBlock_ = 0;
  isAtEnd_ = true;
  if (data_.size() - at_ < sizeof head) return fail();
  std::memcpy(&head, data_.data() + at_, sizeof head);
  at_ += sizeof head;
  if (!head.size) return false;
  if (data_.size() - at_ < head.packed || head.size > head.packed * bestRatio) return fail();
  const std::string_view packed = data_.substr(at_, head.packed);
  at_ += head.packed;
  isAtEnd_ = false;  // whatever is wrong with this block, the next one can be read
  if (checksum(packed) != head.checksum) return fail();

  if (head.packed == head.size) {
    block_ = packed;
  } else {
    block_.resize(head.size);
    uLongf size = head.size;
    const int result = uncompress(reinterpret_cast<Bytef*>(block_.data()), &size,
                                  reinterpret_cast<const Bytef*>(packed.data()), packed.size());
    if (result != Z_OK || size != head.size) return block_.clear(), fail();
  }
  words_.clear();
  uint64_t words = 0;
  if (!readNumber(words)) return false;
  for (; words; --words) {
    uint64_t length;
    std::string_view word;
    if (!readNumber(length) || !readBytes(length, word)) return false;
    words_.push_back(word);
  }
  return true;
}

bool PackedInput::readNumber(uint64_t& value) {
  value = 0;
  for (int shift = 0; shift < 64 && inBlock_ < block_.size(); shift += 7) {
    const uint8_t byte = uint8_t(block_[inBlock_++]);
    value |= uint64_t(byte & 127) << shift;
    if (byte < 128) return true;
  }
  return fail();
}

bool PackedInput::readBytes(size_t count, std::string_view& bytes) {
  if (block_.size() - inBlock_ < count) return fail();
  bytes = std::string_view(block_).substr(inBlock_, count);
  inBlock_ += count;
  return true;
}

bool PackedInput::readGroup(DxfItem& item) {
  uint64_t key, value = 0;
  if (!readNumber(key)) return false;
  if (key >> kindBits > INT16_MAX) return fail();
  item.group = int(key >> kindBits);

  const auto reals = [&](int count) {
    std::string_view bytes;
    if (!readBytes(count * sizeof(double), bytes)) return false;
    std::memcpy(item.real, bytes.data(), bytes.size());
    for (double& real : item.real) {
      if (!std::isfinite(real)) real = 0;
    }
    return true;
  };
  const auto text = [&](DxfItem::Kind kind) {
    std::string_view bytes;
    if (!readNumber(value) || !readBytes(value, bytes)) return false;
    item.kind = kind, item.text = bytes.data(), item.length = uint32_t(bytes.size());
    return true;
  };
  switch (int(key & ((1 << kindBits) - 1))) {
    case kInteger:
      item.kind = DxfItem::kInteger;
      if (!readNumber(value)) return false;
      item.integer = int64_t(value >> 1 ^ (~(value & 1) + 1));
      return true;
    case kReal:
      item.kind = DxfItem::kReal;
      return reals(1);
    case kPoint2:
      item.kind = DxfItem::kPoint, item.length = 2;
      return reals(2);
    case kPoint3:
      item.kind = DxfItem::kPoint, item.length = 3;
      return reals(3);
    case kFlatPoint3:
      item.kind = DxfItem::kPoint, item.length = 3;
      return reals(2);
    case kText:
      return text(DxfItem::kText);
    case kBytes:
      return text(DxfItem::kBytes);
    case kWord:
      if (!readNumber(value)) return false;
      if (value >= words_.size()) return fail();
      item.kind = DxfItem::kText, item.text = words_[value].data(), item.length = uint32_t(words_[value].size());
      return true;
    case kHandle:
      item.kind = DxfItem::kHandle;
      if (!readNumber(value)) return false;
      item.integer = int64_t(value);
      return true;
    default:
      return fail();
  }
}

bool PackedInput::next() {
  while (!isAtEnd_) {
    if (readObject()) return true;
    inBlock_ = block_.size();  // the rest of a damaged block
  }
  return false;
}

bool PackedInput::readObject() {
  items_.clear();
  if (inBlock_ == block_.size() && !openBlock()) return false;
  DxfItem item;
  if (!readGroup(item)) return false;
  if (item.group != 0 || item.kind != DxfItem::kText) return fail();
  type_ = {item.text, item.length};
  // The key of a type is one byte: it marks the next object.
  while (inBlock_ < block_.size() && block_[inBlock_] != char(kWord)) {
    item = {};
    if (!readGroup(item)) return false;
    items_.push_back(item);
  }
  return true;
}
