// Restores the original values in changed objects when a drawing is saved into the format that it was read from: values
// that the user hasn't changed stay exact, even if the object's class rounds them, derives them or doesn't support
// them. To find these values, the original file is read again, and its objects are listed as they would have been saved
// before the changes. Where both lists are equal, the value in the file is used.
#pragma once
#include <deque>
#include <functional>

#include "database/files/group_buffer.h"

class DwgIndex;
class DxfText;
struct FileForm;

class OriginalValues {  // owns the restored groups, so it must outlive the objects
 public:
  using IsFromFile = std::function<bool(uint64_t handle)>;  // false for objects that are new or gone

  // Restores the values of a single object. `before`: the object as it would have been saved without the changes.
  // `inFile`: its groups in the original file, with texts in UTF-8.
  void restore(BufferedObject& now, const BufferedObject& before, std::span<const DxfItem> inFile,
               const IsFromFile& isFromFile);
  // Converts the texts of the groups to UTF-8 and takes ownership of them.
  void keepTexts(std::span<DxfItem> items, const DxfText& decoder, bool hasControls);

  void restoreIn(std::span<BufferedObject> objects, const DwgIndex& index, const FileForm& form);

 private:
  void replace(BufferedObject& object, std::span<const DxfItem> own, std::span<const DxfItem> data);
  void restoreCells(BufferedObject& now, const BufferedObject& before, std::span<const DxfItem> inFile,
                    const IsFromFile& isFromFile);
  std::deque<std::vector<DxfItem>> items_;
  std::deque<std::string> texts_;
};
