// A drawing in a file is one stream of objects, each a list of groups that begins with its type. DXF text, DXF binary
// and the system's own drawing files are encodings of it.
#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "database/filer.h"

std::string_view withoutBlanks(std::string_view text);  // types mean the same in each, whatever stands around them

class GroupOutput {
 public:
  virtual ~GroupOutput() = default;
  virtual void text(int group, std::wstring_view value) = 0;
  virtual void word(int group, std::string_view value) = 0;  // that repeats and has no codes: types, class names
  virtual void integer(int group, int64_t value) = 0;
  virtual void real(int group, double value) = 0;
  virtual void point(int group, const double* axes, int count) = 0;
  virtual void handle(int group, uint64_t value) = 0;
  virtual void bytes(int group, std::span<const uint8_t> value) = 0;  // in as many groups as it takes
};

// New handles are counted on from the greatest one. Those beyond this would leave no room for that, as many programs
// read 32 bits of a handle: they are only names within their file, and become others here.
constexpr uint64_t greatestHandle = 0xF0000000;

// Where an object begins in a file. Places grow from object to object.
struct InputPlace {
  size_t block = 0, at = 0;  // in the file, and in that block of it
  auto operator<=>(const InputPlace&) const = default;
};

class GroupInput {
 public:
  virtual ~GroupInput() = default;
  virtual bool next() = 0;  // the next object; false at the end of the data
  // What can't be understood is passed over. These tell where, the first few times.
  bool isBroken() const { return damages_ > 0; }
  int damages() const { return damages_; }
  const std::vector<OdString>& damagedPlaces() const { return places_; }
  virtual OdString place() const = 0;  // "line 12", for messages
  // Holds letters beyond ASCII, all of them so, and one of at least so many bytes.
  virtual bool isUtf8(int /*bytes*/) const { return false; }
  virtual bool isIn(std::wstring_view /*codePage*/) const { return false; }  // has no letters that this page lacks
  virtual bool isAscii() const { return false; }
  virtual uint64_t handleSeed() const = 0;  // greater than each that the file keeps; may take a walk through it
  virtual std::unique_ptr<GroupInput> section(std::string_view /*name*/) const { return nullptr; }  // from there on

  // For reading with several threads: another input of the same data for each. Null where that can't be.
  virtual std::unique_ptr<GroupInput> another() const { return nullptr; }
  virtual size_t bytesLeft() const { return 0; }
  virtual InputPlace nextPlace() const { return {}; }  // where the next object begins
  virtual void goTo(InputPlace /*place*/) {}
  // Where the piece that one thread makes at a time should end, and the next one begin; the input goes astray.
  virtual InputPlace endOfPiece(InputPlace /*begin*/) { return endOfInput; }
  static constexpr InputPlace endOfInput{SIZE_MAX, 0};

  // Valid until the next step.
  std::string_view type() const { return type_; }
  virtual std::string_view nextType() const { return {}; }  // of the object behind this one, where that is known
  std::vector<DxfItem>& items() { return items_; }          // points are one item
  std::string_view lastRemark() const { return lastRemark_; }

 protected:
  bool fail() {
    constexpr int toldPlaces = 5;
    if (++damages_ <= toldPlaces) places_.push_back(place());
    return false;
  }
  void forgetDamages() { damages_ = 0, places_.clear(); }

  std::string_view type_, lastRemark_;
  std::vector<DxfItem> items_;

 private:
  int damages_ = 0;
  std::vector<OdString> places_;
};
