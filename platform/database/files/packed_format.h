// Our own drawing format: a signature, the format number, a thumbnail that can be read separately, then the group
// stream in compressed blocks.
#pragma once
#include <deque>
#include <future>
#include <iosfwd>
#include <mutex>
#include <unordered_map>

#include "core/memory_budget.h"
#include "database/files/group_stream.h"

class PackedOutput final : public GroupOutput {
 public:
  PackedOutput(OdDb::DwgVersion version, std::span<const uint8_t> thumbnail);
  void text(int group, std::wstring_view value) override;
  void word(int group, std::string_view value) override;
  void integer(int group, int64_t value) override;
  void real(int group, double value) override;
  void point(int group, const double* axes, int count) override;
  void handle(int group, uint64_t value) override;
  void bytes(int group, std::span<const uint8_t> value) override;
  std::string finish(uint64_t handleSeed);  // returns the whole file; nothing may be written afterwards

 private:
  void key(int group, int kind);
  void number(uint64_t value);
  void closeBlock();
  void takePacked();

  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };
  std::string file_, block_, wordList_;
  std::deque<std::future<std::string>> packing_;  // blocks being compressed, in the order of the file
  std::unordered_map<std::string, size_t, Hash, std::equal_to<>> words_;  // words of the current block
};

class PackedInput final : public GroupInput {
 public:
  explicit PackedInput(std::string_view data);
  static bool isDrawing(std::string_view firstBytes);         // of any version of the format
  static bool beginsIn(std::string_view file);                // also true for a truncated drawing
  static std::vector<uint8_t> thumbnail(std::istream& file);  // reads only the beginning; empty if there is none

  OdDb::DwgVersion version() const { return version_; }
  FileFormat format() const override { return FileFormat::kNative; }
  bool next() override;
  OdString place() const override;
  uint64_t handleSeed() const override { return handleSeed_; }

  std::unique_ptr<GroupInput> another() const override;
  size_t bytesLeft() const override { return usualRatio * (data_.size() - at_); }
  InputPlace nextPlace() const override;
  void goTo(InputPlace place) override;
  InputPlace endOfPiece(InputPlace begin) override;  // several blocks

 private:
  struct Block {
    size_t begin;  // offset in the file
    std::unique_ptr<char[]> unpacked;
    std::string_view data;
    std::vector<std::string_view> words;
    const char* firstObject;
  };
  // Cache of decompressed blocks, shared by the inputs of a file.
  struct LastBlocks {
    std::mutex mutex;
    std::deque<std::shared_ptr<const Block>> blocks;
    std::shared_ptr<const Block> find(size_t begin);
    void add(std::shared_ptr<const Block> block);
  };
  static constexpr size_t usualRatio = 6;  // typical compression ratio
  bool openBlock();
  std::shared_ptr<const Block> readBlock(size_t begin, std::string_view packed, size_t size);
  bool readObject();
  bool readGroup(DxfItem& item);
  bool readNumber(uint64_t& value);
  bool readBytes(size_t count, std::string_view& bytes);

  std::string_view data_;
  size_t at_ = 0;  // offset after the current block
  std::shared_ptr<const Block> block_;
  const char *next_ = nullptr, *end_ = nullptr;  // unread part of the current block
  size_t skipTo_ = 0;                            // offset in the next block to continue at
  mutable std::shared_ptr<LastBlocks> lastBlocks_;
  bool isAtEnd_ = false;
  MemoryBudget wanted_{memoryToShow};
  OdDb::DwgVersion version_ = OdDb::k2018;
  uint64_t handleSeed_ = 0;
};
