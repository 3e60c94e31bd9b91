// Edits the source objects of an associative array in place. The objects of one item become plain objects during
// editing. At the end they are put back into the array, together with everything drawn meanwhile, or discarded.
// The state is stored in the drawing, so that undo restores it. If a drawing was saved during editing, editing has
// ended when it is opened: the array is unchanged, and the plain objects are beside it.
#pragma once
#include "core/result.h"
#include "database/id.h"

class KvApDocument;
class OdDbDatabase;

class CLmArrayEditing {
 public:
  // The state for the current document. Null if there is no document, or no state yet and `create` is false.
  static CLmArrayEditing* current(bool create);
  explicit CLmArrayEditing(OdDbDatabase& database) : database_(database) {}

  bool isEditing() const;
  OdResult beginEditing(const OdDbObjectIdArray& path);  // path from the item to the array
  OdResult closeEditing(bool save);

  void setMode(bool interactive) { interactive_ = interactive; }  // off while a LISP expression edits an array
  bool isInteractive() const { return interactive_; }
  void setArrayType(int type) { arrayType_ = type; }  // value of ARRAYTYPE for the array to be edited
  int arrayType() const { return arrayType_; }

  // The object selected while no command runs, if it is only one, and the number of its changes since.
  void selectArray(OdDbObjectId id) {
    selected_ = id;
    changes_ = 0;
  }
  void arrayChanged() { ++changes_; }
  OdDbObjectId selectedArray() const { return selected_; }
  int changes() const { return changes_; }

 private:
  OdDbDatabase& database_;
  OdDbObjectId selected_;
  int arrayType_ = 0, changes_ = 0;
  bool interactive_ = true;
};
