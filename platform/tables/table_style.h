// Default format of tables: one cell style each for titles, headers and data, and further ones that users create.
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
  CellFormat format;  // complete, nothing is inherited
  int id = 0;         // stored in files; 0: the next free one
};

class OdDbTableStyle : public OdDbObject, public SharingCopy {
  ODRX_CLASS(OdDbTableStyle, OdDbObject)
 public:
  static constexpr wchar_t kData[] = L"_DATA", kTitle[] = L"_TITLE", kHeader[] = L"_HEADER";  // exist in every style
  static bool isBuiltIn(std::wstring_view name);

  OdDbTableStyle();
  OdDbTableStyle(OdDbObjectId textStyle, bool inInches);

  const std::vector<TableCellStyle>& cellStyles() const { return styles_; }  // data, title, header, then the others
  const TableCellStyle* cellStyle(std::wstring_view name) const;             // null if there is none
  CellFormat format(std::wstring_view name) const;                           // the data format for an unknown name
  OdResult setCellStyle(TableCellStyle style);                               // adds or replaces a cell style
  OdResult renameCellStyle(std::wstring_view name, const OdString& newName);
  OdResult deleteCellStyle(std::wstring_view name);
  OdResult takeFrom(const OdDbTableStyle& other);  // copies everything but the name

  bool flowsUp() const { return flowsUp_; }
  OdResult setFlowsUp(bool up);
  bool hasTitle() const { return hasTitle_; }
  bool hasHeader() const { return hasHeader_; }
  const wchar_t* usualStyleOfRow(int row) const;
  double rowHeight(std::wstring_view cellStyle, int lines) const;

  // Template for new tables of this style; null if there is none.
  std::unique_ptr<OdDbTable> startingTable() const;
  OdResult setStartingTable(const OdDbTable* table);
  void copiedFrom(const OdDbObject& source) override;
  bool hasStartingTable() const { return !start_.empty(); }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

  // Other programs store part of a style in further objects (tables/compatibility_data.h).
  void readCompatibilityData();
  void writeCompatibilityData(bool isDwg);

 private:
  void dropOtherForms();
  OdResBufList moreGroups() const;
  void readMore(const OdResBufList& groups);

  OdString description_;
  bool flowsUp_ = false, hasTitle_ = true, hasHeader_ = true;
  std::vector<TableCellStyle> styles_;
  OdResBufList start_;  // groups with its contents
};
