// Texts with parts that are worked out anew: formulas over cells, variables, properties of objects.
//
//   FieldText total{L"%<\\AcExpr (Sum(A2:A9))>%", {}};
//   evaluateField(total, cells, database).text      "42", or "####" and what is wrong in `problem`
//
// Other objects are named by their place in the list: Table(%<\_ObjIdx 0>%).B7. They are held as references, so copies
// refer to copies. Users and programs write the number of the object: %<\_ObjId 140023>%, or Table(140023).B7.
//
// A cell may show its number through a factor, 14.64 m2 for 14640000. Formulas of other programs take the number
// itself; ours take what shows: their format names the factor 1.
#pragma once
#include <functional>
#include <map>

#include "tables/value.h"

class OdDbDatabase;

// When fields change, as FIELDEVAL and the fields themselves count it.
enum FieldMoment { kWhenOpened = 1, kWhenSaved = 2, kWhenPlotted = 4, kWhenSent = 8, kWhenRegenerated = 16 };
constexpr int kOnDemand = 32, kAnyMoment = 63;
// Whether a field with these moments changes now, as FIELDEVAL has it. Those that change for a page do so at each
// moment: the screen shows what it will say.
bool changesAt(FieldMoment moment, int moments);

constexpr std::wstring_view asShown = L"%ct8[1]";
constexpr wchar_t unknownField[] = L"####";

struct FieldPart {
  OdString code;  // with its marks; empty: a text between the codes
  OdString text;
  OdValue value{};
  OdString problem{}, remark{};  // a remark tells what the result doesn't cover
  bool isKnown = true;           // false: a code that only other programs understand
  bool stays = false;            // what it shows holds until the next plot, or for good
  OdResBufList stored{};         // its object in the drawing, while it shows the same
};

struct FieldText {
  OdString code;
  std::vector<OdDbObjectId> objects;
  std::vector<FieldPart> last{};  // what its codes showed, or those that stay
  int moments = kAnyMoment;       // when it changes by itself
  bool isEmpty() const { return code.empty(); }

  // With the numbers of the objects in place of their places, and back.
  OdString withNumbers() const;
  static FieldText fromNumbers(const OdString& code, const OdDbDatabase* database);
  void goOnFrom(const FieldText& before);  // codes that stood there show what they showed

  // Cells of a table have moved: formulas go on meaning them. Null table: the one that holds the formula. What the
  // function returns false for is gone, and shows as #REF. False: nothing has changed.
  using Mover = std::function<bool(int& firstRow, int& firstColumn, int& lastRow, int& lastColumn, bool isRange)>;
  bool moveCells(OdDbObjectId table, const Mover& move);
};

// What the fields of a drawing may show and read together while they are brought up to date. Beyond it they keep what
// they showed, and a line says so. Within the scope of one budget others take from the same.
class FieldBudget {
 public:
  FieldBudget();
  ~FieldBudget();
  FieldBudget(const FieldBudget&) = delete;
  static void take(size_t steps);  // letters shown, cells read
  static bool isSpent();

 private:
  FieldBudget* const outer_;
  size_t left_ = 1 << 23;
};

// A cell as formulas take it.
struct CellAmount {
  enum Kind { kNone, kUnclear, kNumber, kDate } kind = kNone;  // unclear: an amount as it is written elsewhere
  double number = 0, factor = 1;                               // that it shows through
  OdString unit{}, shownUnit{};                                // of a text, of a format
  bool isSure = true;                                          // false: any word stands behind the number
  OdString format{};
};

// What formulas ask for. Rows and columns count from 0.
class FieldCells {
 public:
  virtual ~FieldCells() = default;
  std::map<std::tuple<OdDbObjectId, int, int>, CellAmount> amounts{};  // of cells that were read
  // Null table: the one that holds the formula. False: there is no such cell, or it depends on this formula.
  virtual bool cell(OdDbObjectId table, int row, int column, OdValue& value, OdString& problem) = 0;
};

struct FieldResult {
  OdValue value;  // of a text that is one field; else the whole text
  OdString text, problem, remark{};
  std::vector<FieldPart> parts{};
  bool isKnown = true, stays = false;
  bool isSure = true;  // false: what a part showed that stays isn't known
};
// The block in which the text lies tells its sheet: `layoutOf`. Codes that only other programs understand go on to show
// what they showed, also when another text is typed around them, and so do dates that change on demand only, and that
// of the last plot until the next one.
enum class FieldCodes { kAll, kWithPlotDate, kOfObjects };  // that change; the others stay
FieldResult evaluateField(const FieldText& field, FieldCells* cells, const OdDbDatabase* database,
                          OdDbObjectId block = {}, FieldCodes which = FieldCodes::kAll);

// The property of an object by the name that fields use for it. Set by those who know objects; false when it has none.
extern bool (*fieldProperty)(OdDbObjectId object, const OdString& name, OdValue& value);

OdString withFormat(const OdString& code, const OdString& format);    // of one code, with its marks
OdString columnLetters(int column);                                   // 0 A, 25 Z, 26 AA; empty below 0
bool readCellAddress(std::wstring_view text, int& row, int& column);  // "B7", in letters of any case
