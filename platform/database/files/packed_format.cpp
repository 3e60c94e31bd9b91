/*
 * Writes a drawing as groups, each a key with its value, and reads it back. The writer collects
 * groups in a block and closes it where an object begins or at the end, so that objects don't span
 * blocks. A block has its own list of words and can be read alone. Closed blocks are compressed,
 * on other threads if possible, and joined in their order. The reader opens a block when the
 * previous one is used up; its items point into the block's memory. Inputs made by another() share
 * a cache of unpacked blocks, which has its own lock.
 */
#include "database/files/packed_format.h"

#include <zlib.h>

#include <istream>

#include "core/child_process.h"
#include "core/translation.h"

namespace {

// Starts with a non-ASCII byte and contains line ends, so that damage by a text-mode transfer is detected.
constexpr std::string_view fileMark("\x8DTVX\r\n\x1A\n", 8);
// Files with a greater number are rejected when reading, those with a smaller one are not.
constexpr uint16_t formatNumber = 1;
constexpr size_t usualBlock = 1 << 16;  // also the amount lost where a file is damaged
// Limits the memory that a file can request when reading. Blocks with a better compression ratio are padded.
constexpr size_t bestRatio = 32;

// The values are stored in the files, so their order must stay as it is; new kinds go to the end.
enum Kind { kInteger, kReal, kPoint2, kPoint3, kFlatPoint3, kText, kWord, kBytes, kHandle };
// Leaves room for 16 kinds. Keys of the groups 0 to 7 fit into one byte, since 7 << 4 | 8 is 120,
// which is below 128.
constexpr int kindBits = 4;

// Copied to and from the file as raw memory: the order and sizes of the fields are the format.
// They add up to 24 bytes without padding.
struct FileHead {
  char mark[8];
  uint16_t format, version;
  uint32_t thumbnail;  // size in bytes; the data follows
  uint64_t handleSeed;
};
struct BlockHead {
  uint32_t size, packed, checksum;  // equal sizes: uncompressed; both 0: end of the file
};

template <class T>
void appendRaw(std::string& out, const T& value) {
  out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// Writes seven bits per byte, the lowest first; a set high bit means that more follow. 300 becomes
// 0xAC 0x02, and a 64-bit value takes at most ten bytes.
void appendNumber(std::string& out, uint64_t value) {
  for (; value >= 128; value >>= 7) out += char(value | 128);
  out += char(value);
}

uint32_t checksum(std::string_view data) {
  return uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(data.data()), data.size()));
}

// The size is tested before the subtraction, which would otherwise wrap around for short data.
// Success guarantees that the thumbnail lies within the data, so the first block's offset does,
// too.
bool readHead(std::string_view data, FileHead& head) {
  if (!PackedInput::isDrawing(data) || data.size() < sizeof head) return false;
  std::memcpy(&head, data.data(), sizeof head);
  return data.size() - sizeof head >= head.thumbnail;
}

}  // namespace

// The handle seed stays 0 here, as it is known only at the end; finish() writes it into the
// finished head.
PackedOutput::PackedOutput(OdDb::DwgVersion version, std::span<const uint8_t> thumbnail) {
  FileHead head{{}, formatNumber, uint16_t(version), uint32_t(thumbnail.size()), 0};
  fileMark.copy(head.mark, sizeof head.mark);
  appendRaw(file_, head);
  file_.append(thumbnail.begin(), thumbnail.end());
}

// Group 10 with kPoint3 gives 10 << 4 | 3 = 163, stored as 0xA3 0x01. Groups must be from 0 to
// 32767, as the reader rejects others.
void PackedOutput::key(int group, int kind) { appendNumber(block_, uint64_t(group) << kindBits | kind); }
void PackedOutput::number(uint64_t value) { appendNumber(block_, value); }

void PackedOutput::text(int group, std::wstring_view value) {
  key(group, kText);
  const std::string bytes = utf8(value);
  number(bytes.size());
  block_ += bytes;
}

void PackedOutput::word(int group, std::string_view value) {
  // Must precede the search: closing the block clears the words, and an index found before would
  // refer to the old list.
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

// Maps 0, -1, 1, -2 to 0, 1, 2, 3. readGroup() reverses it.
void PackedOutput::integer(int group, int64_t value) {
  key(group, kInteger);
  number(uint64_t(value) << 1 ^ uint64_t(value >> 63));  // zigzag encoding: small negative numbers stay short
}

void PackedOutput::real(int group, double value) {
  key(group, kReal);
  appendRaw(block_, value);
}

// A third coordinate of 0 is left out, which saves eight bytes. The count must be 2 or 3, since
// the reader expects exactly two or three numbers, depending on the kind.
void PackedOutput::point(int group, const double* axes, int count) {
  const bool isFlat = count == 3 && axes[2] == 0;
  key(group, isFlat ? kFlatPoint3 : count == 3 ? kPoint3 : kPoint2);
  for (int i = 0; i < (isFlat ? 2 : count); ++i) appendRaw(block_, axes[i]);
}

void PackedOutput::handle(int group, uint64_t value) {
  key(group, kHandle);
  number(value);
}

void PackedOutput::bytes(int group, std::span<const uint8_t> value) {
  key(group, kBytes);
  number(value.size());
  block_.append(value.begin(), value.end());
}

// Compresses a block; the result includes its header.
static std::string packedBlock(const std::string& all) {
  // With a buffer of this size, compression can't fail for lack of room.
  std::string packed(compressBound(all.size()), '\0');
  uLongf size = packed.size();
  const int result = compress2(reinterpret_cast<Bytef*>(packed.data()), &size,
                               reinterpret_cast<const Bytef*>(all.data()), all.size(), Z_BEST_SPEED);
  // A block that doesn't get smaller is stored as it is. The reader recognizes this by the equal
  // sizes, so a compressed block must be smaller than its contents.
  if (result == Z_OK && size < all.size()) {
    // Keeps within the ratio that openBlock() accepts: 65536 bytes that compress to 300 are padded
    // to 2049, and 2049 * 32 is 65568. The padding lies after the end of the deflate data, where
    // unpacking stops.
    packed.resize(std::max<size_t>(size, all.size() / bestRatio + 1));
  } else {
    packed = all;
  }
  std::string block;
  // The checksum covers the stored bytes with their padding, so the reader can test them before it
  // unpacks anything.
  appendRaw(block, BlockHead{uint32_t(all.size()), uint32_t(packed.size()), checksum(packed)});
  return block += packed;
}

// Puts the words in front of the groups, so that the reader knows them before the first index
// occurs. Numbering starts again at 0 in the next block.
void PackedOutput::closeBlock() {
  std::string all;
  appendNumber(all, words_.size());
  all += wordList_;
  all += block_;
  constexpr size_t most = 12;  // blocks that other threads compress at the same time
  // Deferred work runs in takePacked() on the calling thread, so a child process starts no threads
  // here.
  const auto how = isChildProcess() ? std::launch::deferred : std::launch::async | std::launch::deferred;
  const auto pack = [all = std::move(all)] { return packedBlock(all); };
  // Copied, since async() may fail to start a thread and is then retried without one.
  packing_.push_back(std::async(how, pack));
  // Waits for the oldest block, which limits the memory in use and keeps the blocks in order.
  if (packing_.size() > most) takePacked();
  block_.clear();
  wordList_.clear();
  words_.clear();
}

// There must be a block to take. get() waits for it, and passes on an exception from compressing
// it.
void PackedOutput::takePacked() {
  file_ += packing_.front().get();
  packing_.pop_front();
}

std::string PackedOutput::finish(uint64_t handleSeed) {
  std::memcpy(file_.data() + offsetof(FileHead, handleSeed), &handleSeed, sizeof handleSeed);
  if (!block_.empty()) closeBlock();
  while (!packing_.empty()) takePacked();
  // A head of zeros marks the end. Without it, the reader couldn't tell a complete file from one
  // cut off between two blocks.
  appendRaw(file_, BlockHead{});
  return std::move(file_);
}

// Keeps a view of the data, which must outlive this input and those made from it. If the head is
// unusable, next() returns false at once.
PackedInput::PackedInput(std::string_view data) : data_(data) {
  FileHead head;
  if (!readHead(data, head) || head.format > formatNumber) {
    isAtEnd_ = true;
    fail();
    return;
  }
  version_ = OdDb::DwgVersion(head.version);
  // A damaged head may contain any seed, so it is limited to one above the greatest handle.
  handleSeed_ = std::min(head.handleSeed, greatestHandle + 1);
  at_ = sizeof head + head.thumbnail;
}

bool PackedInput::isDrawing(std::string_view firstBytes) { return firstBytes.starts_with(fileMark); }
bool PackedInput::beginsIn(std::string_view file) { return file.find(fileMark) != file.npos; }

std::vector<uint8_t> PackedInput::thumbnail(std::istream& file) {
  FileHead head;
  std::vector<uint8_t> bitmap;
  if (!file.read(reinterpret_cast<char*>(&head), sizeof head) || !isDrawing({head.mark, sizeof head.mark}))
    return bitmap;
  constexpr uint32_t largest = 1 << 24;
  if (head.thumbnail > largest) return bitmap;
  // Read in small pieces, as a damaged file may state a huge length.
  for (uint32_t left = head.thumbnail; left && file;) {
    char piece[4096];
    file.read(piece, std::min<uint32_t>(left, sizeof piece));
    bitmap.insert(bitmap.end(), piece, piece + file.gcount());
    left -= uint32_t(file.gcount());
  }
  // A picture that is cut off counts as none.
  if (bitmap.size() != head.thumbnail) bitmap.clear();
  return bitmap;
}

// at_ moves on by whole blocks, so this names the end of the current block rather than the exact
// group.
OdString PackedInput::place() const { return formatText(Text{0, L"byte %d"}, at_); }

std::shared_ptr<const PackedInput::Block> PackedInput::LastBlocks::find(size_t begin) {
  const std::lock_guard lock(mutex);
  const auto found = std::ranges::find(blocks, begin, [](const auto& block) { return block->begin; });
  return found == blocks.end() ? nullptr : *found;
}

// Drops the block that was added first. Inputs that still use it hold their own reference, so its
// memory stays valid. If two inputs miss the same block, both add it, and find() returns the
// first.
void PackedInput::LastBlocks::add(std::shared_ptr<const Block> block) {
  constexpr size_t most = 100;  // more than the number of blocks read ahead
  const std::lock_guard lock(mutex);
  if (blocks.size() == most) blocks.pop_front();
  blocks.push_back(std::move(block));
}

// The cache is created with the first additional input, so a file with a single reader does
// without it. The copy starts at the same position and shares the current block.
std::unique_ptr<GroupInput> PackedInput::another() const {
  if (!lastBlocks_) lastBlocks_ = std::make_shared<LastBlocks>();
  return std::make_unique<PackedInput>(*this);
}

// The end of a block and the beginning of the next give the same place, so places can be compared
// across blocks. After goTo(), this returns the given place until a block is opened.
InputPlace PackedInput::nextPlace() const {
  return next_ == end_ ? InputPlace{at_, skipTo_} : InputPlace{block_->begin, size_t(next_ - block_->data.data())};
}

// Only notes the place; the following next() opens the block there. Clearing isAtEnd_ allows going
// back after the end was reached.
void PackedInput::goTo(InputPlace place) {
  at_ = place.block;
  skipTo_ = place.at;
  next_ = end_ = nullptr;
  isAtEnd_ = false;
}

// Follows the block heads without unpacking anything. A piece takes whole blocks until it has 1/64
// of the data, but 64 KB at most: 16 KB for a file of 1 MB. The end marker finishes exactly at the
// end of the data and so gives endOfInput.
InputPlace PackedInput::endOfPiece(InputPlace begin) {
  const size_t size = std::clamp<size_t>(data_.size() / 64, 1, 64 << 10);
  size_t end = begin.block;
  while (end < begin.block + size) {
    BlockHead head;
    if (end > data_.size() || data_.size() - end < sizeof head) return endOfInput;
    std::memcpy(&head, data_.data() + end, sizeof head);
    end += sizeof head + head.packed;
    if (end >= data_.size()) return endOfInput;
  }
  return {end, 0};
}

// Decompresses raw deflate data. The zlib checksum is ignored, as blocks have one of their own.
static bool unpack(std::string_view packed, char* data, size_t size) {
  // The two bytes of the zlib header are skipped, and the negative window size below tells zlib to
  // expect neither header nor checksum.
  constexpr size_t formHead = 2;
  if (packed.size() < formHead) return false;
  packed.remove_prefix(formHead);
  z_stream stream{};
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) throw std::bad_alloc();  // out of memory, not a damaged file
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
  stream.avail_in = uInt(packed.size());
  stream.next_out = reinterpret_cast<Bytef*>(data);
  stream.avail_out = uInt(size);
  // The data must end and fill the buffer exactly; a block that is shorter or longer than stated
  // counts as damaged.
  const bool isWhole = inflate(&stream, Z_FINISH) == Z_STREAM_END && !stream.avail_out;
  inflateEnd(&stream);
  return isWhole;
}

// The words are views of the block's data, which lie in the file itself if they weren't
// compressed, otherwise in the block's own buffer.
std::shared_ptr<const PackedInput::Block> PackedInput::readBlock(size_t begin, std::string_view packed, size_t size) {
  auto block = std::make_shared<Block>();
  block->begin = begin;
  if (packed.size() == size) {
    block->data = packed;
  } else {
    block->unpacked = std::make_unique_for_overwrite<char[]>(size);
    if (!unpack(packed, block->unpacked.get(), size)) {
      fail();
      return nullptr;
    }
    block->data = {block->unpacked.get(), size};
  }
  // Set so that readNumber() and readBytes() work on the new block. If this fails, both point into
  // a discarded block; next() then makes them equal, so nothing is read from it.
  next_ = block->data.data();
  end_ = next_ + size;
  uint64_t words = 0;
  if (!readNumber(words)) return nullptr;
  // A wrong count ends in failure when the data run out, as each word takes at least one byte.
  for (; words; --words) {
    uint64_t length;
    std::string_view word;
    if (!readNumber(length) || !readBytes(length, word)) return nullptr;
    block->words.push_back(word);
  }
  block->firstObject = next_;
  return block;
}

bool PackedInput::openBlock() {
  BlockHead head;
  const size_t begin = at_, skipTo = std::exchange(skipTo_, 0);
  // Holds until the block is known to lie within the data. Before that, there is no place at which
  // to look for another one.
  isAtEnd_ = true;
  if (data_.size() - at_ < sizeof head) return fail();
  std::memcpy(&head, data_.data() + at_, sizeof head);
  at_ += sizeof head;
  // The regular end: it returns false without fail(), unlike data that end without a marker.
  if (!head.size && at_ == data_.size()) return false;
  if (!head.size) {  // end marker within the file: more data follows
    isAtEnd_ = false;
    return fail();
  }
  // Tested before memory is requested: 1000 stored bytes may state at most 32000.
  if (data_.size() - at_ < head.packed || head.size > head.packed * bestRatio) return fail();
  const std::string_view packed = data_.substr(at_, head.packed);
  at_ += head.packed;
  isAtEnd_ = false;  // the next block can be read even if this one is damaged
  // Cached blocks have passed the checksum before, so it isn't computed again.
  std::shared_ptr<const Block> block = lastBlocks_ ? lastBlocks_->find(begin) : nullptr;
  if (!block) {
    if (checksum(packed) != head.checksum) return fail();
    block = readBlock(begin, packed, head.size);
    if (!block) return false;
    if (lastBlocks_) lastBlocks_->add(block);
  }
  block_ = std::move(block);
  // 0 stands for the first object, since offset 0 holds the list of words.
  next_ = skipTo ? block_->data.data() + skipTo : block_->firstObject;
  end_ = block_->data.data() + block_->data.size();
  return true;
}

// Most of the work is done by the first branch, for numbers of a single byte. The loop takes up to
// ten bytes and fails if the last of them still announces another, or if the block ends.
inline bool PackedInput::readNumber(uint64_t& value) {
  if (next_ != end_ && uint8_t(*next_) < 128) {
    value = uint8_t(*next_++);
    return true;
  }
  value = 0;
  for (int shift = 0; shift < 64 && next_ != end_; shift += 7) {
    const uint8_t byte = uint8_t(*next_++);
    value |= uint64_t(byte & 127) << shift;
    if (byte < 128) return true;
  }
  return fail();
}

// Compares with what is left instead of adding to the pointer, which a huge count could overflow.
inline bool PackedInput::readBytes(size_t count, std::string_view& bytes) {
  if (size_t(end_ - next_) < count) return fail();
  bytes = {next_, count};
  next_ += count;
  return true;
}

// Texts and bytes aren't copied, so an item is valid as long as its block. The item must be new,
// since a kFlatPoint3 leaves its third coordinate untouched.
bool PackedInput::readGroup(DxfItem& item) {
  uint64_t key, value = 0;
  if (!readNumber(key)) return false;
  if (key >> kindBits > INT16_MAX) return fail();
  item.group = int(key >> kindBits);

  const auto reals = [&](int count) {
    std::string_view bytes;
    if (!readBytes(count * sizeof(double), bytes)) return false;
    std::memcpy(item.real, bytes.data(), bytes.size());
    // Infinite values and NaN become 0, so that they don't get into the drawing.
    for (double& real : item.real) {
      if (!std::isfinite(real)) real = 0;
    }
    return true;
  };
  const auto text = [&](DxfItem::Kind kind) {
    std::string_view bytes;
    if (!readNumber(value) || !readBytes(value, bytes)) return false;
    item.kind = kind;
    item.text = bytes.data();
    item.length = uint32_t(bytes.size());
    return true;
  };
  switch (int(key & ((1 << kindBits) - 1))) {
    case kInteger:
      item.kind = DxfItem::kInteger;
      if (!readNumber(value)) return false;
      // The second operand is 0 for even values and all ones for odd ones: 3 gives 1 ^ ~0, which
      // is -2.
      item.integer = int64_t(value >> 1 ^ (~(value & 1) + 1));
      return true;
    case kReal:
      item.kind = DxfItem::kReal;
      return reals(1);
    case kPoint2:
      item.kind = DxfItem::kPoint;
      item.length = 2;
      return reals(2);
    case kPoint3:
      item.kind = DxfItem::kPoint;
      item.length = 3;
      return reals(3);
    case kFlatPoint3:
      item.kind = DxfItem::kPoint;
      item.length = 3;
      return reals(2);
    case kText:
      return text(DxfItem::kText);
    case kBytes:
      return text(DxfItem::kBytes);
    case kWord:
      if (!readNumber(value)) return false;
      if (value >= block_->words.size()) return fail();
      item.kind = DxfItem::kText;
      item.text = block_->words[value].data();
      item.length = uint32_t(block_->words[value].size());
      return true;
    case kHandle:
      item.kind = DxfItem::kHandle;
      if (!readNumber(value)) return false;
      item.integer = int64_t(value);
      return true;
    default:
      // The length of an unknown kind isn't known either, so the rest of the block can't be read.
      return fail();
  }
}

// Ends even if everything is damaged, as each failure leads to a later block or sets isAtEnd_. The
// object in which the damage was found is dropped.
bool PackedInput::next() {
  while (!isAtEnd_) {
    if (readObject()) return true;
    next_ = end_;  // skips the rest of a damaged block
  }
  return false;
}

bool PackedInput::readObject() {
  items_.clear();
  if (next_ == end_ && !openBlock()) return false;
  DxfItem type;
  if (!readGroup(type)) return false;
  if (type.group != 0 || type.kind != DxfItem::kText) return fail();
  type_ = withoutBlanks({type.text, type.length});
  // The key of an object type is a single byte, which marks the next object.
  while (next_ != end_ && *next_ != char(kWord)) {
    // Counted when the vector is full and about to grow: the old array and a new one of up to
    // twice its size then exist together.
    if (items_.size() == items_.capacity()) wanted_.add(3 * items_.size() * sizeof(DxfItem));
    if (!readGroup(items_.emplace_back())) return false;
  }
  return true;
}
