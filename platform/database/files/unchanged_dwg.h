// Copies records of unchanged objects from a .dwg file.
#pragma once
#include "database/files/dwg_file.h"
#include "database/files/unchanged_records.h"

class DwgIndex;
struct FileForm;

class UnchangedDwg final : public UnchangedRecords {
 public:
  // Null if the drawing was read from a file of another format or version.
  static std::unique_ptr<UnchangedDwg> of(const OdDbDatabase& drawing, const FileForm& form);
  static UnchangedDwg* in(const FileForm& form);  // null if no records are copied
  UnchangedDwg(const OdDbDatabase& drawing, std::shared_ptr<const OriginalFile> file);

  const DwgFile& file() const { return file_; }
  DwgSection section(std::string_view name) const;  // since version 2004; empty if the file lacks it
  // For objects of which only common properties have changed, such as the layer: writes these anew and copies the rest
  // of the record.
  void keepValues(uint64_t handle) { withOldValues_.insert(handle); }
  bool keepsValues(uint64_t handle) const { return withOldValues_.contains(handle); }
  // For images and wipeouts that were only moved: moves their preview graphics as well.
  void movePicture(uint64_t handle, const OdGeVector3d& by) { movements_[handle] = by; }
  const OdGeVector3d* movementOf(uint64_t handle) const {
    const auto at = movements_.find(handle);
    return at == movements_.end() ? nullptr : &at->second;
  }
  bool hasValues(uint64_t handle) const { return has(handle) || keepsValues(handle); }
  std::string_view record(uint64_t handle) const override;
  bool startOver(std::span<const BufferedObject> objects) override;
  // See the base class. If it returns true, the caller has to rebuild the index.
  bool settle(std::span<const BufferedObject> objects, const DwgIndex& index);

 private:
  uint32_t find(uint64_t handle) const override { return file_.find(handle); }
  uint64_t handleOf(uint32_t object) const override { return file_.handleOf(object); }
  uint64_t ownerOf(uint32_t object) const override { return file_.ownerOf(object); }
  std::string_view recordOf(uint32_t object) const override;
  bool isWhole(uint32_t object) const override;
  void readGroups(uint32_t object, const std::function<void(std::span<const DxfItem>)>& take) const override;

  void findEdges();
  void findColumns();
  bool hasMovedLinetypes(const DwgIndex& index) const;
  void changeBlockShownBy(uint32_t object);
  void linkNeighbours(std::span<const BufferedObject> objects, const DwgIndex& index);
  template <class Visit>
  void forEachReference(const DwgFrame& frame, Visit&& visit) const;

  const std::shared_ptr<const OriginalFile> original_;
  const DwgFile file_;
  std::unordered_map<uint64_t, std::string> linkedAnew_;  // records whose references to neighbours were replaced
  std::unordered_set<uint64_t> withOldValues_, changedStyles_;
  std::unordered_map<uint64_t, OdGeVector3d> movements_;
};
