// Copies the records of unchanged objects from the file that a drawing was read from, when it is saved in the same
// format and version. So they keep all data, including data that this program doesn't support. Derived classes locate
// the records in the file.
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
  bool has(uint64_t handle) const;  // whether the object's record is copied
  virtual std::string_view record(uint64_t handle) const { return recordOf(find(handle)); }
  // Handles of copied records that aren't among these objects.
  std::vector<uint64_t> othersThanIn(std::span<const BufferedObject> objects) const;
  // Handles of records that aren't objects of the drawing: BLOCK and ENDBLK of a block, SEQEND after vertices and
  // attributes, VX for a viewport, or for their table if `owner` is 0. Returns 0 if there is none.
  uint64_t edgeOf(uint64_t owner, std::string_view type) const;
  // Settings that the file stores as objects, by name. The reader turns them into variables.
  struct Setting {
    uint64_t handle = 0;
    OdString value;
  };
  const std::map<OdString, Setting>& settings() const { return settings_; }
  const std::pair<OdString, uint64_t>& settingDictionary() const { return settingDictionary_; }
  void change(uint64_t handle);  // the record must be written anew
  // Texts in the file that are the further columns of this text. The reader joins them, so they aren't objects of the
  // drawing. Empty if some of them can't be copied: the text is then written anew.
  std::vector<uint64_t> columnsOf(uint64_t text) const;

  // For entities whose record is copied, the writer only lists the beginning (FileWriter::writeHead). If some of these
  // records turn out to depend on changed objects, startOver() returns true: the writer then lists all objects again,
  // and those for which needsFields() is true completely.
  bool needsFields(uint64_t handle) const { return needFields_.contains(handle); }
  virtual bool startOver(std::span<const BufferedObject> objects);

  // Removes objects that the program has added after reading, such as missing standard styles, unless changed objects
  // refer to them.
  void leaveOutDerived(std::vector<BufferedObject>& objects);

 protected:
  explicit UnchangedRecords(const OdDbDatabase& drawing) : drawing_(drawing) {}
  static constexpr uint32_t none = UINT32_MAX;

  // Objects of the file are numbered from 0.
  virtual uint32_t find(uint64_t handle) const = 0;  // `none` if the file lacks it
  virtual uint64_t handleOf(uint32_t object) const = 0;
  virtual uint64_t ownerOf(uint32_t object) const = 0;
  virtual std::string_view recordOf(uint32_t object) const = 0;  // empty if it is damaged
  virtual bool isWhole(uint32_t object) const = 0;               // whether all objects that it refers to still exist
  // Calls `take` with the groups of an object, if they can be read.
  virtual void readGroups(uint32_t object, const std::function<void(std::span<const DxfItem>)>& take) const = 0;
  virtual bool refersByName() const { return false; }  // to layers, styles and blocks

  void findStates(size_t count);                                  // call this first
  void findSettings(uint64_t namedObjects, const DxfText& text);  // `text`: the encoding of their groups
  void addColumns(uint64_t text, std::span<const DxfItem> itsData);
  void addEdge(uint64_t owner, std::string_view type, uint64_t handle) {
    edges_.emplace(std::pair(owner, type), handle);
  }
  bool isGone(uint64_t handle) const;
  // Changed text styles. Their fonts determine where aligned texts begin, which these store.
  OdDbObjectIdArray changedTextStyles() const;
  // Finds records that can't be copied because they depend on changed or erased ones. Returns true if this removes
  // objects from the file. `isHeld`: whether the file format can store an object that is written anew.
  bool settle(std::span<const BufferedObject> objects, const std::function<bool(const BufferedObject&)>& isHeld);

  const OdDbDatabase& drawing_;
  bool isAnyGone_ = false;  // only valid within settle()

 private:
  enum State : uint8_t { kGone, kWritten, kSame };  // erased; written anew; copied
  State stateOf(uint32_t object) const;
  bool areColumnsWhole(uint64_t text) const;
  std::map<OdString, uint64_t> entriesOf(uint64_t dictionary, const DxfText& text) const;

  std::vector<State> states_, firstStates_;  // by object number; firstStates_: initial values
  std::unordered_set<uint64_t> needFields_;
  std::map<std::pair<uint64_t, std::string_view>, uint64_t> edges_;
  std::unordered_map<uint64_t, std::vector<uint64_t>> columns_;  // by their first column
  std::unordered_map<uint64_t, uint64_t> firstColumns_;
  std::map<OdString, Setting> settings_;
  std::pair<OdString, uint64_t> settingDictionary_;
};
