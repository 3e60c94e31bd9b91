// The outer form of DXF: how groups stand in a text or binary file, whatever they mean.
#pragma once
#include <memory>

#include "core/code_page.h"
#include "core/memory_left.h"
#include "database/files/group_stream.h"

enum class DxfValue : uint8_t { kText, kReal, kInt16, kInt32, kInt64, kBool, kHandle, kBytes };
DxfValue dxfValueOf(int group);  // the kind of value that belongs to a group number
// The numbers whose values are the X of a point; Y and Z follow ten and twenty numbers later.
inline bool isFirstAxis(int group) {
  return (group >= 10 && group <= 19) || (group >= 110 && group <= 119) || (group >= 210 && group <= 219) ||
         (group >= 1010 && group <= 1019);
}

// Text as files write it: control characters as ^J, what the file can't hold as \U+4F60.
class DxfText {
 public:
  DxfText(OdDb::DwgVersion version, std::wstring_view codePage);
  OdString decode(std::string_view text) const;
  void encode(std::wstring_view text, std::string& out) const;

 private:
  CodePage page_;  // in newer versions only for what is no UTF-8
  bool isUtf8_;
};

class DxfInput final : public GroupInput {
 public:
  explicit DxfInput(std::string_view data);  // the data must outlive the input and its items
  bool isDxf() const { return isDxf_; }
  bool next() override;
  OdString place() const override;
  bool isUtf8(int bytes) const override;
  bool isIn(std::wstring_view codePage) const override;
  bool isAscii() const override;
  uint64_t handleSeed() const override;
  std::unique_ptr<GroupInput> section(std::string_view name) const override;

  std::unique_ptr<GroupInput> another() const override;
  size_t bytesLeft() const override { return codeBytes_ ? 0 : data_.size() - at_; }  // only text can be cut anywhere
  std::string_view nextType() const override { return hasGroup_ ? std::string_view(group_.text, group_.length) : ""; }
  InputPlace nextPlace() const override { return isAtEnd_ ? endOfInput : InputPlace{0, hasGroup_ ? groupStart_ : at_}; }
  void goTo(InputPlace place) override;
  InputPlace endOfPiece(InputPlace begin) override;

 private:
  bool readPlainGroups();
  bool readGroup();
  bool passDamage();
  bool isInStep(size_t at) const;
  bool findObject();
  bool readNumberLine();
  bool readTextGroup();
  bool passBlank();
  bool readBinaryGroup();
  bool readLine(std::string_view& line);
  bool readBytes(size_t count, std::string_view& bytes);
  template <class T>
  bool readNumber(T& value);
  void addItem(const DxfItem& item);
  bool joinEarlierPoint(const DxfItem& item);
  void takeEarlierAxes(size_t place);
  bool hasHeader() const;

  std::string_view data_;
  size_t at_ = 0, groupStart_ = 0;
  size_t plainEnd_ = 0;  // groups that begin before it end well before the data does
  int codeBytes_ = 0;    // of a group number in a binary file; 0 for text
  int startsWithX_ = 0;  // the group of a point whose X came first: so it is in the whole object
  bool isDxf_ = false, hasGroup_ = false, isAtEnd_ = false;
  DxfItem group_;  // the last that was read
};

class DxfOutput final : public GroupOutput {
 public:
  // Decimals 0 to 16 give text, the latter in full precision; -1 gives a binary file.
  DxfOutput(OdDb::DwgVersion version, int decimals, std::wstring_view codePage);
  void text(int group, std::wstring_view value) override;
  void word(int group, std::string_view value) override;
  void integer(int group, int64_t value) override;
  void real(int group, double value) override;
  void point(int group, const double* axes, int count) override;
  void handle(int group, uint64_t value) override;
  void bytes(int group, std::span<const uint8_t> value) override;
  std::string& data() { return data_; }

 private:
  bool isBinary() const { return decimals_ < 0; }
  void number(int group);
  template <class T>
  void raw(T value) {
    data_.append(reinterpret_cast<const char*>(&value), sizeof value);
  }

  std::string data_;
  WantedMemory wanted_{0};
  DxfText text_;
  int decimals_;
  bool shortNumbers_;  // group numbers of one byte: the oldest binary form
};
