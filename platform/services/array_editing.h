// Editing the source objects of an associative array in place: an item's objects become plain ones for as long as it
// takes, and go back into the array at the end, together with what was drawn meanwhile. Without saving only they go.
// The state stands in the drawing, so that undo takes it back. A drawing that was saved in it is opened without: the array
// is as it was before, and its objects lie beside it.
#pragma once
#include "core/result.h"
#include "database/id.h"

class KvApDocument;
class OdDbDatabase;

class CLmArrayEditing {
 public:
  // Of the current document. Null without one, and where there is none yet and none is to be made.
  static CLmArrayEditing* current(bool create);
  explicit CLmArrayEditing(OdDbDatabase& database) : database_(database) {}

  bool isEditing() const;
  OdResult beginEditing(const OdDbObjectIdArray& path);  // from the item to the array
  OdResult closeEditing(bool save);

  void setMode(bool interactive) { interactive_ = interactive; }  // off while an expression edits an array
  bool isInteractive() const { return interactive_; }
  void setArrayType(int type) { arrayType_ = type; }  // as ARRAYTYPE: of the array about to be edited
  int arrayType() const { return arrayType_; }

  // What is selected while no command runs: one object or none, and whether it changed since.
  void selectArray(OdDbObjectId id) { selected_ = id, changes_ = 0; }
  void arrayChanged() { ++changes_; }
  OdDbObjectId selectedArray() const { return selected_; }
  int changes() const { return changes_; }

 private:
  OdDbDatabase& database_;
  OdDbObjectId selected_;
  int arrayType_ = 0, changes_ = 0;
  bool interactive_ = true;
};
