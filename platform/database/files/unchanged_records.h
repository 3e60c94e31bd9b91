// What hasn't changed since a drawing was read from a .dwg file goes back into files of the same version bit by bit,
// with all that this program doesn't know.
#pragma once
#include "database/files/dwg_file.h"

class DwgIndex;
struct FileForm;

class UnchangedRecords {
 public:
  // Null if the drawing comes from another kind of file.
  static std::unique_ptr<UnchangedRecords> of(const OdDbDatabase& drawing, const FileForm& form);
  UnchangedRecords(const OdDbDatabase& drawing, std::string file);

  const DwgFile& file() const { return file_; }
  bool isInFile(uint64_t handle) const { return file_.find(handle) != DwgFile::none; }
  bool has(uint64_t handle) const;  // whether its record goes back as it was
  std::string_view record(uint64_t handle) const;
  std::vector<uint64_t> othersThanIn(
      std::span<const BufferedObject> objects) const;  // that go back without being objects of the drawing
  // Handles that a drawing doesn't keep: those of the entities at the beginning and end of a block, and behind
  // vertices and attributes; VX: records of viewports, and for 0 their table. 0 if there is none.
  uint64_t edgeOf(uint64_t owner, std::string_view type) const;
  // Settings that the file has as objects, by name. Reading takes them over and erases them.
  const std::map<std::string, uint64_t>& settings() const { return settings_; }
  const std::pair<std::string, uint64_t>& settingDictionary() const { return settingDictionary_; }
  void change(uint64_t handle);  // the object can't go back as it was

  // Only the beginning of most entities is listed (FileWriter::writeHead), as their records go back. If some can't
  // after all, because others have changed, startOver() returns true. Then all is listed anew, and these completely.
  bool needsFields(uint64_t handle) const { return needFields_.contains(handle); }
  bool startOver(std::span<const BufferedObject> objects);

  // Leaves out objects that the program has derived from the file, such as missing standard styles, unless others that
  // have changed since refer to them.
  void leaveOutDerived(std::vector<BufferedObject>& objects);
  // Finds out which records can't stay, as others have changed. Returns true if the index has to be made anew.
  bool settle(std::span<const BufferedObject> objects, const DwgIndex& index);

 private:
  enum State : uint8_t { kGone, kWritten, kSame };
  State stateOf(const OdDbDatabase& drawing, const DwgFrame& frame) const;
  void findEdges();
  void linkNeighbours(std::span<const BufferedObject* const> known, const DwgIndex& index);
  bool isGone(uint64_t handle) const;
  bool isWhole(const DwgFrame& frame) const;
  void findSettings();
  std::map<std::string, uint64_t> entriesOf(uint64_t dictionary) const;
  template <class Visit>
  void forEachReference(const DwgFrame& frame, Visit&& visit) const;

  const OdDbDatabase& drawing_;
  const std::string contents_;
  const DwgFile file_;
  std::vector<State> states_, firstStates_;  // of the file's objects; firstStates_: before anything is listed
  std::unordered_set<uint64_t> needFields_;
  std::unordered_map<uint64_t, std::string> linkedAnew_;
  std::map<std::pair<uint64_t, std::string_view>, uint64_t> edges_;
  std::map<std::string, uint64_t> settings_;
  std::pair<std::string, uint64_t> settingDictionary_;
};
