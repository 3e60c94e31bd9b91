// DXF syntax: how groups are encoded in text and binary files, independent of their meaning.
#pragma once
#include <memory>

#include "core/code_page.h"
#include "core/memory_budget.h"
#include "database/files/group_stream.h"
#include "database/own_groups.h"

enum class DxfValue : uint8_t { kText, kReal, kInt16, kInt32, kInt64, kBool, kHandle, kBytes };
DxfValue dxfValueOf(int group);  // value type of a group number
// Group numbers of X coordinates. Those of Y and Z are greater by 10 and 20.
inline bool isFirstAxis(int group) {
  return (group >= 10 && group <= 19) || (group >= 110 && group <= 119) || (group >= 210 && group <= 219) ||
         (group >= 1010 && group <= 1019) || (group >= numberOfOwnGroup(1010) && group <= numberOfOwnGroup(1019));
}

// Text encoding of DXF: control characters are written as ^J, characters that the code page lacks as \U+4F60.
class DxfText {
 public:
  DxfText(OdDb::DwgVersion version, std::wstring_view codePage);
  OdString decode(std::string_view text, bool hasControls = true) const;
  void encode(std::wstring_view text, std::string& out) const;

 private:
  CodePage page_;  // in newer versions only for text that isn't valid UTF-8
  bool isUtf8_;
};

class DxfInput final : public GroupInput {
 public:
  explicit DxfInput(std::string_view data);  // the data must outlive this object and its items
  bool isDxf() const { return isDxf_; }
  bool isBinary() const { return codeBytes_; }
  bool next() override;
  OdString place() const override;
  bool isUtf8(int bytes) const override;
  bool isIn(std::wstring_view codePage) const override;
  bool isAscii() const override;
  uint64_t handleSeed() const override;
  std::unique_ptr<GroupInput> section(std::string_view name) const override;

  std::unique_ptr<GroupInput> another() const override;
  // Only text files can be split at any position.
  size_t bytesLeft() const override { return codeBytes_ ? 0 : data_.size() - at_; }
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
  size_t plainEnd_ = 0;  // before this offset there is no need to check for the end of the data
  int codeBytes_ = 0;    // size of a group number in binary files; 0 for text
  int startsWithX_ = 0;  // point group whose X came first; then the whole object uses that order
  bool isDxf_ = false, hasGroup_ = false, isAtEnd_ = false;
  DxfItem group_;  // last group read
};

class DxfOutput final : public GroupOutput {
 public:
  // `decimals` from 0 to 16 writes text, with full precision for 16; -1 writes a binary file.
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
  MemoryBudget wanted_{0};
  DxfText text_;
  int decimals_;
  bool shortNumbers_;  // one-byte group numbers, as in the oldest binary files
};
