// The system's own drawing files: a mark, the format's number, a thumbnail that can be read alone, then the object
// stream in compressed blocks.
#pragma once
#include <iosfwd>
#include <unordered_map>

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
  const std::string& finish(uint64_t handleSeed);  // the whole file

 private:
  void key(int group, int kind);
  void number(uint64_t value);
  void closeBlock();

  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };
  std::string file_, block_, wordList_;
  std::unordered_map<std::string, size_t, Hash, std::equal_to<>> words_;  // of the block at hand
};

class PackedInput final : public GroupInput {
 public:
  explicit PackedInput(std::string_view data);
  static bool isDrawing(std::string_view firstBytes);         // of any version of the format
  static std::vector<uint8_t> thumbnail(std::istream& file);  // reads no further; empty when there is none

  OdDb::DwgVersion version() const { return version_; }
  bool next() override;
  OdString place() const override;
  uint64_t handleSeed() const override { return handleSeed_; }

 private:
  bool openBlock();
  bool readObject();
  bool readGroup(DxfItem& item);
  bool readNumber(uint64_t& value);
  bool readBytes(size_t count, std::string_view& bytes);

  std::string_view data_;
  size_t at_ = 0;  // in the file
  std::string block_;
  size_t inBlock_ = 0;
  bool isAtEnd_ = false;
  std::vector<std::string_view> words_;
  OdDb::DwgVersion version_ = OdDb::k2018;
  uint64_t handleSeed_ = 0;
};
