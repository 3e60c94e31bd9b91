// Reads and writes workbooks (.xlsx); parts that it doesn't know are preserved. The older format (.xls) is read-only. A
// file of comma-separated values (.csv) is a workbook with one sheet. Rows and columns count from 1.
//
//   Workbook book;
//   if (!book.open(L"C:\\parts.xlsx")) …book.error()
//   Sheet& sheet = book.sheet(0);
//   OdString shown = sheet.text(2, 1);      // as displayed: "12.50 €"
//   sheet.setText(2, 1, L"13");
//   book.save(L"C:\\parts.xlsx");
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "core/text.h"
#include "packages/comma_text.h"

// Alignment constants of spreadsheet programs.
enum CellPlace {
  kPlaceGeneral = 1,
  kPlaceLeft = -4131,
  kPlaceCenter = -4108,
  kPlaceRight = -4152,
  kPlaceFill = 5,
  kPlaceJustify = -4130,
  kPlaceAcross = 7,  // centred across the selection
  kPlaceDistributed = -4117,
  kPlaceTop = -4160,
  kPlaceBottom = -4107,
};

struct CellLook {
  OdString font = L"Calibri";
  double size = 11;  // points
  bool bold = false, italic = false, struckOut = false, underlined = false;
  uint32_t fontColor = 0, fillColor = 0xFFFFFF;  // red + 256 green + 65536 blue
  int horizontal = kPlaceGeneral, vertical = kPlaceBottom;
};

struct CellArea {
  int top = 0, left = 0, bottom = 0, right = 0;  // inclusive; all 0: none
  bool holds(int row, int column) const { return row >= top && row <= bottom && column >= left && column <= right; }
  int rows() const { return top ? bottom - top + 1 : 0; }
  int columns() const { return left ? right - left + 1 : 0; }
};
// "B2:D10", "B2" or with "$"; false for anything else.
bool areaFromText(std::wstring_view text, CellArea& area);
OdString areaToText(const CellArea& area);  // "B2:D10"
OdString columnName(int column);            // 28: "AB"

class Workbook;

class Sheet {
 public:
  ~Sheet();
  const OdString& name() const { return name_; }
  const CellArea& usedArea() const { return used_; }
  bool isProtected() const { return protected_; }
  bool isHidden() const { return hidden_; }

  OdString text(int row, int column) const;  // as shown
  bool hasFormula(int row, int column) const;
  bool isNumber(int row, int column) const;
  bool namesColumn(int row, int column) const;  // a header cell of a table, to which formulas refer by name
  CellLook look(int row, int column) const;
  bool hasLooks() const;                           // false for .csv files
  CellArea mergedArea(int row, int column) const;  // the cell alone when it isn't merged
  double columnWidth(int column) const;            // points
  double rowHeight(int row) const;

  // Stores a number if the text is one, also in the format of the cell: "12.50 €". Text that would lose digits stays
  // text: 0112. Replaces formulas and keeps the format.
  void setText(int row, int column, const OdString& text);
  void setPlainText(int row, int column, const OdString& text);            // never a number
  OdString textShownFor(int row, int column, const OdString& text) const;  // what setText would show

 private:
  friend class Workbook;
  struct Parts;
  explicit Sheet(Workbook& book);
  std::optional<double> numberFor(int row, int column, const OdString& text) const;  // that setText stores

  Workbook& book_;
  OdString name_;
  CellArea used_;
  bool protected_ = false, hidden_ = false;
  std::unique_ptr<Parts> parts_;
};

class Workbook {
 public:
  Workbook();  // with one empty sheet called "Sheet1"
  ~Workbook();
  Workbook(const Workbook&) = delete;

  bool open(std::wstring_view path) { return open(path, path); }
  bool open(std::wstring_view path, std::wstring_view name);  // `name` determines the format
  int sheetCount() const { return int(sheets_.size()); }
  Sheet& sheet(int i) { return *sheets_[size_t(i)]; }
  Sheet* findSheet(std::wstring_view name);  // ignores case; null: none
  void renameSheet(int i, const OdString& name);
  bool save(std::wstring_view path);
  const OdString& error() const { return error_; }

 private:
  friend class Sheet;
  struct Styles;
  class Results;
  bool load();
  bool openText(std::wstring_view path, std::wstring_view title);
  bool saveText(std::wstring_view path);
  bool failed(std::wstring_view why);

  std::map<std::string, std::string> files_;  // parts of the package
  std::vector<std::unique_ptr<Sheet>> sheets_;
  std::vector<OdString> sharedTexts_;
  std::unique_ptr<Styles> styles_;
  CommaText text_;  // of a .csv file
  bool from1904_ = false, isOld_ = false;
  OdString error_;
};
