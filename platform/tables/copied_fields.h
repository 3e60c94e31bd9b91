// Fields that refer to objects that weren't copied with them. Copies in the same drawing keep referring to these
// objects.
//
//   const FieldsOfCopied fields(ids);  // before the objects are cut
//   fields.restore(copies);
#pragma once
#include "database/lasting_id.h"
#include "tables/field_text.h"

class FieldsOfCopied {
 public:
  explicit FieldsOfCopied(const OdDbObjectIdArray& originals);
  void restore(const OdDbObjectIdArray& copies) const;  // in the same order; does nothing in another drawing

 private:
  struct Place {
    size_t object;  // index of the text, attribute or table
    int row, column;
    FieldText field;
  };
  OdDbObjectIdArray originals_;  // with their attributes
  LastingId drawing_;            // null once the drawing is closed
  std::vector<Place> places_;
};
