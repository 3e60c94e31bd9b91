// Evaluates the codes of texts with fields.
//
//   FieldText total{L"%<\\AcExpr (Sum(A2:A9))>%", {}};
//   evaluateField(total, cells, database).text      "42", or "####" with the error in `problem`
//
// A cell format may have a factor, which shows 14640000 as 14.64 m2. Formulas of other programs use the stored number;
// ours use the shown number and mark this with a format that has the factor 1.
#pragma once
#include <map>

#include "tables/field_text.h"

constexpr std::wstring_view asShown = L"%ct8[1]";
constexpr wchar_t unknownField[] = L"####";

// RAII guard that limits how much all fields of a drawing may read and produce during one update. Fields beyond the
// limit keep their last text, and the user is told. Nested budgets share the outermost one.
class FieldBudget {
 public:
  FieldBudget();
  ~FieldBudget();
  FieldBudget(const FieldBudget&) = delete;
  static void take(size_t steps);  // counts characters produced and cells read
  static bool isSpent();

 private:
  FieldBudget* const outer_;
  size_t left_ = 1 << 23;
};

// Value of a cell as seen by formulas.
struct CellAmount {
  enum Kind { kNone, kUnclear, kNumber, kDate } kind = kNone;  // kUnclear: an amount in a foreign notation
  double number = 0, factor = 1;                               // factor: from the cell format
  OdString unit{}, shownUnit{};                                // units from the text and from the format
  bool isSure = true;                                          // false: an unknown word follows the number
  OdString format{};
};

// Whether the format is one for values of this kind: dates have other formats than numbers.
bool suits(const OdString& format, const OdValue& value);
// Whether the code of this part names no format. A formula then has that of the dates, angles or lengths in feet that it
// adds up, unless its cell has a format.
bool leavesFormatOpen(const FieldPart& part);

// Gives formulas access to cells. Rows and columns count from 0.
class FieldCells {
 public:
  virtual ~FieldCells() = default;
  std::map<std::tuple<OdDbObjectId, int, int>, CellAmount> amounts{};  // cache of the cells that were read
  // A null table is the one that contains the formula. False if the cell doesn't exist or depends on this formula.
  virtual bool cell(OdDbObjectId table, int row, int column, OdValue& value, OdString& problem) = 0;
};

struct FieldResult {
  OdValue value;  // typed value if the text is a single field, else the whole text
  OdString text, problem, remark{};
  std::vector<FieldPart> parts{};
  bool isKnown = true, stays = false;
  bool isSure = true;  // false: the last result of a part that isn't updated is unknown
};
// `block` is the block that contains the text; it determines the layout for fields such as its name. These codes keep
// their last result: codes that only other programs can evaluate, even when the text around them changes, dates that
// are updated on demand only, and the plot date until the next plot.
enum class FieldCodes { kAll, kWithPlotDate, kOfObjects };  // codes to evaluate; the others keep their results
FieldResult evaluateField(const FieldText& field, FieldCells* cells, const OdDbDatabase* database,
                          OdDbObjectId block = {}, FieldCodes which = FieldCodes::kAll);
