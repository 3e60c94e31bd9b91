// The outer form of DXF: how groups stand in a text or binary file, whatever they mean.
#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "database/code_page.h"
#include "database/filer.h"

enum class DxfValue : uint8_t { kText, kReal, kInt16, kInt32, kInt64, kBool, kHandle, kBytes };
DxfValue dxfValueOf(int group);  // the kind of value that belongs to a group number

// Text as files write it: control characters as ^J, what the file can't hold as \U+4F60.
class DxfText {
 public:
  DxfText(OdDb::DwgVersion version, std::wstring_view codePage);
  OdString decode(std::string_view text) const;
  void encode(std::wstring_view text, std::string& out) const;

 private:
  std::unique_ptr<CodePage> page_;  // null: UTF-8
};

// Cuts a file into its objects: all groups from one group 0 to the next.
class DxfInput {
 public:
  explicit DxfInput(std::string_view data);  // the data must outlive the input and its items
  bool isDxf() const { return isDxf_; }

  bool next();  // false at the end of the data, and where it can't be understood
  bool isBroken() const { return broken_; }
  std::string_view type() const { return type_; }   // the text of the object's group 0
  std::vector<DxfItem>& items() { return items_; }  // the groups after it, points as one item

  // Where the object at hand begins, to come back to it later.
  size_t position() const { return start_; }
  void seek(size_t position);
  OdString place() const;  // "line 12" or "byte 345", for messages

 private:
  bool readGroup();
  bool readTextGroup();
  bool readBinaryGroup();
  bool readLine(std::string_view& line);
  bool readBytes(size_t count, std::string_view& bytes);
  template <class T>
  bool readNumber(T& value);
  void addItem();
  bool fail() { return broken_ = true, false; }

  std::string_view data_, type_;
  size_t at_ = 0, groupStart_ = 0, start_ = 0;
  int codeBytes_ = 0;  // of a group number in a binary file; 0 for text
  bool isDxf_ = false, broken_ = false, hasGroup_ = false;
  DxfItem group_;  // the last that was read
  std::vector<DxfItem> items_;
};

// Writes groups to memory in either form.
class DxfOutput {
 public:
  // Decimals 0 to 16 give text, the latter in full precision; -1 gives a binary file.
  DxfOutput(OdDb::DwgVersion version, int decimals, std::wstring_view codePage);
  void text(int group, std::wstring_view value);
  void plain(int group, std::string_view value);  // ASCII
  void integer(int group, int64_t value);
  void real(int group, double value);
  void handle(int group, uint64_t value);
  void bytes(int group, std::span<const uint8_t> value);  // in as many groups as it takes
  void point(int group, const double* axes, int count) {
    for (int i = 0; i < count; ++i) real(group + 10 * i, axes[i]);
  }
  std::string& data() { return data_; }

 private:
  bool isBinary() const { return decimals_ < 0; }
  void number(int group);
  template <class T>
  void raw(T value) {
    data_.append(reinterpret_cast<const char*>(&value), sizeof value);
  }

  std::string data_;
  DxfText text_;
  int decimals_;
  bool shortNumbers_;  // group numbers of one byte: the oldest binary form
};
