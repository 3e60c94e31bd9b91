// What hasn't changed since a drawing was read goes back into files of the same kind and version as it was, with all
// that this program doesn't know. Derived classes find the records in a file.
#pragma once
#include <functional>
#include <map>
#include <unordered_set>

#include "database/database.h"
#include "database/files/dxf_format.h"
#include "database/files/group_buffer.h"

class UnchangedRecords {
 public:
  virtual ~UnchangedRecords() = default;

  bool isInFile(uint64_t handle) const { return find(handle) != none; }
  bool has(uint64_t handle) const;  // whether its record goes back as it was
  virtual std::string_view record(uint64_t handle) const { return recordOf(find(handle)); }
  std::vector<uint64_t> othersThanIn(
      std::span<const BufferedObject> objects) const;  // that go back without being objects of the drawing
  // Handles that a drawing doesn't keep: those of the entities at the beginning and end of a block, and behind
  // vertices and attributes; VX: records of viewports, and for 0 their table. 0 if there is none.
  uint64_t edgeOf(uint64_t owner, std::string_view type) const;
  // Settings that the file has as objects, by name. Reading takes them over and erases them.
  struct Setting {
    uint64_t handle = 0;
    OdString value;
  };
  const std::map<OdString, Setting>& settings() const { return settings_; }
  const std::pair<OdString, uint64_t>& settingDictionary() const { return settingDictionary_; }
  void change(uint64_t handle);  // the object can't go back as it was
  // Texts of the file that are further columns of this one. Reading joins them, so the drawing doesn't have them. Empty
  // if some can't go back: then the text has to be written anew.
  std::vector<uint64_t> columnsOf(uint64_t text) const;

  // Only the beginning of most entities is listed (FileWriter::writeHead), as their records go back. If some can't
  // after all, because others have changed, startOver() returns true. Then all is listed anew, and these completely.
  bool needsFields(uint64_t handle) const { return needFields_.contains(handle); }
  virtual bool startOver(std::span<const BufferedObject> objects);

  // Leaves out objects that the program has derived from the file, such as missing standard styles, unless others that
  // have changed since refer to them.
  void leaveOutDerived(std::vector<BufferedObject>& objects);

 protected:
  explicit UnchangedRecords(const OdDbDatabase& drawing) : drawing_(drawing) {}
  static constexpr uint32_t none = UINT32_MAX;

  // The objects of the file, by number.
  virtual uint32_t find(uint64_t handle) const = 0;  // or `none`
  virtual uint64_t handleOf(uint32_t object) const = 0;
  virtual uint64_t ownerOf(uint32_t object) const = 0;
  virtual std::string_view recordOf(uint32_t object) const = 0;  // empty if it is damaged
  virtual bool isWhole(uint32_t object) const = 0;               // whether all that it refers to is still there
  // Passes on the groups of an object, unless they can't be read.
  virtual void readGroups(uint32_t object, const std::function<void(std::span<const DxfItem>)>& take) const = 0;
  virtual bool refersByName() const { return false; }  // to layers, styles and blocks

  void findStates(size_t count);                                  // call this first
  void findSettings(uint64_t namedObjects, const DxfText& text);  // `text`: the encoding of their groups
  void addColumns(uint64_t text, std::span<const DxfItem> itsData);
  void addEdge(uint64_t owner, std::string_view type, uint64_t handle) {
    edges_.emplace(std::pair(owner, type), handle);
  }
  bool isGone(uint64_t handle) const;
  // Finds out which records can't stay, as others have changed. Returns true if some objects are gone that were still
  // there before. `isHeld`: whether the file can hold an object that is written anew.
  bool settle(std::span<const BufferedObject> objects, const std::function<bool(const BufferedObject&)>& isHeld);

  const OdDbDatabase& drawing_;
  bool isAnyGone_ = false;  // while settling

 private:
  enum State : uint8_t { kGone, kWritten, kSame };
  State stateOf(uint32_t object) const;
  bool areColumnsWhole(uint64_t text) const;
  std::map<OdString, uint64_t> entriesOf(uint64_t dictionary, const DxfText& text) const;

  std::vector<State> states_, firstStates_;  // of the file's objects; firstStates_: before anything is listed
  std::unordered_set<uint64_t> needFields_;
  std::map<std::pair<uint64_t, std::string_view>, uint64_t> edges_;
  std::unordered_map<uint64_t, std::vector<uint64_t>> columns_;  // by the first one
  std::unordered_map<uint64_t, uint64_t> firstColumns_;
  std::map<OdString, Setting> settings_;
  std::pair<OdString, uint64_t> settingDictionary_;
};
