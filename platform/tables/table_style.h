// How tables look that say nothing themselves: a cell style for titles, one for the heads below them, one for data, and
// as many others as users make.
//
//   auto style = open<OdDbTableStyle>(table->tableStyle(), OdDb::kForWrite);
//   CellFormat total = style->format(L"_DATA");
//   total.textHeight = 6;
//   style->setCellStyle({L"Total", TableCellStyle::kData, total});
#pragma once
#include "database/follow_up.h"
#include "database/object.h"
#include "tables/cell_format.h"

class OdDbTable;

struct TableCellStyle {
  enum Class { kLabel = 1, kData = 2 };
  OdString name;
  int cellClass = kData;
  CellFormat format;  // says all of it
  int id = 0;         // in files; 0: the next free one
};

class OdDbTableStyle : public OdDbObject, public SharingCopy {
  ODRX_CLASS(OdDbTableStyle, OdDbObject)
 public:
  static constexpr wchar_t kData[] = L"_DATA", kTitle[] = L"_TITLE", kHeader[] = L"_HEADER";  // there in every style
  static bool isBuiltIn(std::wstring_view name);

  OdDbTableStyle();
  OdDbTableStyle(OdDbObjectId textStyle, bool inInches);

  const std::vector<TableCellStyle>& cellStyles() const { return styles_; }  // data, title, header, then the others
  const TableCellStyle* cellStyle(std::wstring_view name) const;             // null when there is none
  CellFormat format(std::wstring_view name) const;                           // of an unknown one: that of data
  OdResult setCellStyle(TableCellStyle style);                               // a new one, or one that is there
  OdResult renameCellStyle(std::wstring_view name, const OdString& newName);
  OdResult deleteCellStyle(std::wstring_view name);
  OdResult takeFrom(const OdDbTableStyle& other);  // all of it but the name

  bool flowsUp() const { return flowsUp_; }
  OdResult setFlowsUp(bool up);
  bool hasTitle() const { return hasTitle_; }
  bool hasHeader() const { return hasHeader_; }
  const wchar_t* usualStyleOfRow(int row) const;
  // High enough for so many lines.
  double rowHeight(std::wstring_view cellStyle, int lines) const;

  // What new tables of this style begin with; null when it has none.
  std::unique_ptr<OdDbTable> startingTable() const;
  OdResult setStartingTable(const OdDbTable* table);
  void copiedFrom(const OdDbObject& source) override;
  bool hasStartingTable() const { return !start_.empty(); }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

  // Other programs keep more of a style in further objects: taken from them after reading, made before writing.
  void takeOtherForms();
  void makeOtherForms();

 private:
  void dropOtherForms();
  OdResBufList moreGroups() const;
  void readMore(const OdResBufList& groups);

  OdString description_;
  bool flowsUp_ = false, hasTitle_ = true, hasHeader_ = true;
  std::vector<TableCellStyle> styles_;
  OdResBufList start_;  // the groups of its contents
};
