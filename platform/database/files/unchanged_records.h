// What hasn't changed since a drawing was read from a .dwg file goes back into files of the same version bit by bit, with
// all that this program doesn't know.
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
  bool has(uint64_t handle) const;                           // whether its record goes back as it was
  std::string_view record(uint64_t handle) const;
  std::vector<uint64_t> othersThanIn(std::span<const BufferedObject> objects) const;  // that go back without being objects of the drawing
  // Handles that a drawing doesn't keep: those of the entities at the beginning and end of a block, and behind
  // vertices and attributes. 0 if there is none.
  uint64_t edgeOf(uint64_t owner, std::string_view type) const;

  // Finds out which records can't stay, as others have changed. Returns true if the index has to be made anew.
  bool settle(std::span<const BufferedObject> objects, const DwgIndex& index);

 private:
  enum State : uint8_t { kGone, kWritten, kSame };
  State stateOf(const OdDbDatabase& drawing, const DwgFrame& frame) const;
  void findEdges();
  template <class Visit>
  void forEachReference(const DwgFrame& frame, Visit&& visit) const;

  const std::string contents_;
  const DwgFile file_;
  std::vector<State> states_;  // of the file's objects
  std::map<std::pair<uint64_t, std::string_view>, uint64_t> edges_;
};
