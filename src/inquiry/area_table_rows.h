// The table of AREATABLE: a title, two headings, a row for each area, and perhaps the sum below them.
#pragma once
#include "inquiry/area_table_settings.h"
#include "tables/field_text.h"

struct AreaRecord {
  OdString number, area;  // as they show
  double value = 0;
};

OdString areaValueText(double area);  // decimals where the drawing counts in feet
// The area of an object with prefix, suffix and scale of the settings, worked out anew when it changes.
FieldText areaField(OdDbObjectId measured);

class AreaTableRows {
 public:
  OdDbObjectId id() const { return table_; }
  bool create(const OdGePoint3d& place);  // WCS
  bool take(OdDbObjectId table);          // one that was made so; else it says what is wrong
  std::vector<AreaRecord> read() const;   // the areas of a table that was taken
  bool has(OdDbObjectId measured) const;

  // Empty fields leave the texts of the record. The total counts where no formula can.
  void add(const AreaRecord& record, const FieldText& number, const FieldText& area, double total) const;
  void showSum(double total) const;  // adds or removes the row of the sum, as the settings say

 private:
  OdDbObjectId table_;
  bool isNew_ = false;  // its columns grow with their texts
};
