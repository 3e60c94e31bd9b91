// Changed objects of a replaced .dwg file keep the values that nobody has changed, also those that their classes round,
// derive or don't know. To find these, the objects are read from the file once more and listed as they would have been
// before the changes. Where the lists are the same, the values of the file stay.
#pragma once
#include <deque>
#include <functional>

#include "database/files/group_buffer.h"

class DwgIndex;
class DxfText;
struct FileForm;

class OriginalValues {  // must outlive the objects
 public:
  using IsFromFile = std::function<bool(uint64_t handle)>;  // false for objects that are new or gone

  // Restores the values of a single object. `before`: the same object as it would be written if it hadn't changed.
  // `inFile`: its groups there, with texts in UTF-8.
  void restore(BufferedObject& now, const BufferedObject& before, std::span<const DxfItem> inFile,
               const IsFromFile& isFromFile);
  // Keeps the texts of the groups, and decodes them.
  void keepTexts(std::span<DxfItem> items, const DxfText& decoder, bool hasControls);

  // `index`: of the objects.
  void restoreIn(std::span<BufferedObject> objects, const DwgIndex& index, const FileForm& form);

 private:
  void replace(BufferedObject& object, std::span<const DxfItem> own, std::span<const DxfItem> data);
  void restoreCells(BufferedObject& now, const BufferedObject& before, std::span<const DxfItem> inFile,
                    const IsFromFile& isFromFile);
  std::deque<std::vector<DxfItem>> items_;
  std::deque<std::string> texts_;
};
