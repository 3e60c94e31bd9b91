// The table created by AREATABLE: title, two headings, one row per area, and optionally the total.
#pragma once
#include "inquiry/area_table_settings.h"
#include "tables/field_text.h"

struct AreaRecord {
  OdString number, area;  // as displayed
  double value = 0;
};

OdString areaValueText(double area);  // decimal, even if the drawing uses feet and inches
// A field that shows the object's area with the prefix, suffix and scale of the settings, and is updated with the
// object.
FieldText areaField(OdDbObjectId measured);

class AreaTableRows {
 public:
  OdDbObjectId id() const { return table_; }
  bool create(const OdGePoint3d& place);  // WCS
  bool take(OdDbObjectId table);          // for existing tables; reports an error if the format is wrong
  std::vector<AreaRecord> read() const;   // areas in the existing table
  bool has(OdDbObjectId measured) const;

  // If a field is empty, the record's plain text is used. `total` is used if a formula isn't possible.
  void add(const AreaRecord& record, const FieldText& number, const FieldText& area, double total) const;
  void showSum(double total) const;  // adds or removes the total row, depending on the settings

 private:
  OdDbObjectId table_;
  bool isNew_ = false;  // a new table's columns adapt to their content
};
