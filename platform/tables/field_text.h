// Texts with fields: codes for formulas over cells, variables and properties of objects, which are evaluated.
//
//   FieldText total{L"%<\\AcExpr (Sum(A2:A9))>%", {}};
//   evaluateField(total, cells, database).text      "42", or "####" with the error in `problem`
//
// Codes refer to other objects by their index in a list: Table(%<\_ObjIdx 0>%).B7. The list holds references, so that
// copies refer to copies. Users and other programs write the object id instead: %<\_ObjId 140023>%, or
// Table(140023).B7.
//
// A cell format may have a factor, which shows 14640000 as 14.64 m2. Formulas of other programs use the stored number;
// ours use the shown number and mark this with a format that has the factor 1.
#pragma once
#include <functional>
#include <map>

#include "tables/value.h"

class OdDbDatabase;

// Moments at which fields are updated; bits of FIELDEVAL and of the fields themselves.
enum FieldMoment { kWhenOpened = 1, kWhenSaved = 2, kWhenPlotted = 4, kWhenSent = 8, kWhenRegenerated = 16 };
constexpr int kOnDemand = 32, kAnyMoment = 63;
// Whether a field with these moments is updated now according to FIELDEVAL. Fields that are updated for plotting change
// at every moment, so that the screen shows what will be plotted.
bool changesAt(FieldMoment moment, int moments);

constexpr std::wstring_view asShown = L"%ct8[1]";
constexpr wchar_t unknownField[] = L"####";

struct FieldPart {
  OdString code;  // with its marks; empty for text between the codes
  OdString text;
  OdValue value{};
  OdString problem{}, remark{};  // `remark` says what the result doesn't include
  bool isKnown = true;           // false: only other programs can evaluate this code
  bool stays = false;            // the result is kept until the next plot, or permanently
  OdResBufList stored{};         // its object in the drawing, if the result hasn't changed
};

struct FieldText {
  OdString code;
  std::vector<OdDbObjectId> objects;
  std::vector<FieldPart> last{};  // last results of the codes, or of those that aren't updated
  int moments = kAnyMoment;       // when it is updated automatically
  bool isEmpty() const { return code.empty(); }

  // Replaces the indices of objects with their ids, and back.
  OdString withNumbers() const;
  static FieldText fromNumbers(const OdString& code, const OdDbDatabase* database);
  void takeResultsFrom(const FieldText& before);  // copies the last results of the codes that `before` had, too

  // Updates formulas after cells of a table were moved; a null table is the one that contains the formula. Deleted
  // cells, for which the function returns false, become #REF. Returns false if nothing changed.
  using Mover = std::function<bool(int& firstRow, int& firstColumn, int& lastRow, int& lastColumn, bool isRange)>;
  bool moveCells(OdDbObjectId table, const Mover& move);
};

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

// Sets the format of one code, given with its marks.
OdString withFormat(const OdString& code, const OdString& format);
OdString columnLetters(int column);                                   // 0 A, 25 Z, 26 AA; empty for negative numbers
bool readCellAddress(std::wstring_view text, int& row, int& column);  // "B7"; case-insensitive
