// How the rows of tables look that say nothing themselves: a title, the heads below it, data.
#pragma once
#include "core/resbuf.h"
#include "database/object.h"

struct TableRowLook {
  OdDbObjectId textStyle;
  double textHeight = 0;
  int alignment = 5;  // as of mtext: 1 top left … 9 bottom right
  int color = 0;      // an index; 0 as the table
  bool operator==(const TableRowLook&) const = default;
};

class OdDbTableStyle : public OdDbObject {
  ODRX_CLASS(OdDbTableStyle, OdDbObject)
 public:
  enum RowKind { kData, kTitle, kHeader };  // in the order in which they are stored
  OdDbTableStyle() = default;
  OdDbTableStyle(OdDbObjectId textStyle, bool inInches);

  TableRowLook look(RowKind kind) const;
  double horizontalMargin() const { return margin(40); }
  double verticalMargin() const { return margin(41); }
  bool flowsUp() const;
  OdResult setLook(RowKind kind, const TableRowLook& look);
  OdResult setMargins(double horizontal, double vertical);
  OdResult setFlowsUp(bool up);
  bool hasTitle() const { return !isSuppressed(280); }
  bool hasHeader() const { return !isSuppressed(281); }
  // High enough for so many lines.
  double rowHeight(RowKind kind, int lines) const;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  struct Row {
    OdDbObjectId textStyle;
    OdResBufList groups;  // the others, as they are stored
  };
  double margin(int group) const;
  bool isSuppressed(int group) const;

  OdResBufList head_;
  std::vector<Row> rows_;
};
