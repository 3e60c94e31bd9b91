// A drawing file is a stream of objects, each a list of groups that begins with its type. DXF text, binary DXF and our
// own format are encodings of this stream.
#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "database/filer.h"

// Types are compared without surrounding blanks.
inline std::string_view withoutBlanks(std::string_view text) {
  while (!text.empty() && (text.front() == ' ' || text.front() == '\t')) text.remove_prefix(1);
  while (!text.empty() && (text.back() == ' ' || text.back() == '\t')) text.remove_suffix(1);
  return text;
}

// DXF stores references by name and angles in degrees, the others handles and radians. Only our own format (kNative)
// stores everything unconverted, whatever the version of the drawing.
enum class FileFormat { kDxf, kDwg, kNative };

class GroupOutput {
 public:
  virtual ~GroupOutput() = default;
  virtual void text(int group, std::wstring_view value) = 0;
  virtual void word(int group, std::string_view value) = 0;  // a frequent ASCII string such as a type or class name
  virtual void integer(int group, int64_t value) = 0;
  virtual void real(int group, double value) = 0;
  virtual void point(int group, const double* axes, int count) = 0;
  virtual void handle(int group, uint64_t value) = 0;
  virtual void bytes(int group, std::span<const uint8_t> value) = 0;  // split into several groups if necessary
};

// Greatest handle that is kept when reading. New handles continue after the greatest one, and many programs only
// support 32 bits, so objects with greater handles are renumbered.
constexpr uint64_t greatestHandle = 0xF0000000;

// Position of an object in a file; increases from object to object.
struct InputPlace {
  size_t block = 0, at = 0;  // block of the file, and offset within it
  auto operator<=>(const InputPlace&) const = default;
};

class GroupInput {
 public:
  virtual ~GroupInput() = default;
  virtual bool next() = 0;  // reads the next object; false at the end of the data
  // Unreadable data is skipped. These report how often, and where for the first few times.
  bool isBroken() const { return damages_ > 0; }
  int damages() const { return damages_; }
  const std::vector<OdString>& damagedPlaces() const { return places_; }
  virtual OdString place() const = 0;  // for messages, like "line 12"
  // Whether all non-ASCII text is valid UTF-8, and some character takes at least this many bytes.
  virtual bool isUtf8(int /*bytes*/) const { return false; }
  virtual bool isIn(std::wstring_view /*codePage*/) const { return false; }  // the code page can represent all text
  virtual bool isAscii() const { return false; }
  virtual FileFormat format() const { return FileFormat::kDxf; }  // how references, angles and texts are stored
  virtual uint64_t handleSeed() const = 0;  // greater than all handles that are kept; may have to scan the whole file
  // A new input that starts at this section.
  virtual std::unique_ptr<GroupInput> section(std::string_view /*name*/) const { return nullptr; }

  // Another input for the same data, to read it on several threads. Null if that isn't supported.
  virtual std::unique_ptr<GroupInput> another() const { return nullptr; }
  virtual size_t bytesLeft() const { return 0; }
  virtual InputPlace nextPlace() const { return {}; }  // position of the next object
  virtual void goTo(InputPlace /*place*/) {}
  // Where a piece that begins there should end, when the file is divided among threads. The input's own position
  // is undefined afterwards.
  virtual InputPlace endOfPiece(InputPlace /*begin*/) { return endOfInput; }
  static constexpr InputPlace endOfInput{SIZE_MAX, 0};

  // Valid until the next call of next().
  std::string_view type() const { return type_; }
  virtual std::string_view nextType() const { return {}; }  // type of the following object, if known
  std::vector<DxfItem>& items() { return items_; }          // a point is a single item
  std::string_view lastRemark() const { return lastRemark_; }

 protected:
  bool fail() {
    constexpr int toldPlaces = 5;
    if (++damages_ <= toldPlaces) places_.push_back(place());
    return false;
  }
  void forgetDamages() {
    damages_ = 0;
    places_.clear();
  }

  std::string_view type_, lastRemark_;
  std::vector<DxfItem> items_;

 private:
  int damages_ = 0;
  std::vector<OdString> places_;
};
