#include "tables/field_evaluation.h"

#include <cmath>

#include "core/macro_expression.h"
#include "core/path.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "core/units.h"
#include "core/value_format.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/layout.h"
#include "graphics/edited_text.h"
#include "tables/cell_address.h"
#include "tables/cell_text.h"
#include "tables/drawing_fields.h"
#include "tables/field_marks.h"
#include "tables/upcalls.h"

namespace {

constexpr wchar_t feet[] = L"'", degrees[] = L"\u00B0";
constexpr Text tooMuch{0, L"The fields of the drawing refer to too much data."};
FieldBudget* budget = nullptr;

// Recursive descent parser that evaluates a formula: + - * / ^ ( ), cells, Sum, Average and Count. The result is a
// number, an angle or a date. Only the first error is reported.
class Expression {
 public:
  Expression(std::wstring_view text, const std::vector<OdDbObjectId>& objects, FieldCells* cells, bool takesShown)
      : text_(text), objects_(objects), cells_(cells), takesShown_(takesShown) {}

  bool evaluate(OdValue& value, OdString& problem, OdString& remark) {
    const double result = sum();
    const OdString unit = unit_;
    remark = remark_;
    skipBlanks();
    if (problem_.empty() && at_ < text_.size()) fail(Text{0, L"\"%s\" is not valid."}, text_.substr(at_));
    if (problem_.empty() && !std::isfinite(result)) fail(Text{0, L"The result is not a number."});
    problem = problem_;
    value = OdValue(result);
    if (!problem_.empty()) return false;
    if (unit == degrees) value.convertTo(OdValue::kDouble, OdValue::kAngle);
    if (unit == degrees || unit == feet) value.setFormat(format_);
    if (!hasDates_) return true;
    // Evaluates again with all dates one day later: the result is a date only if it moves by one day as well. So date
    // plus days is a date, and the difference between two dates is a number.
    constexpr double accuracy = 1e-6;
    at_ = 0;
    shift_ = 1;
    if (std::abs(sum() - result - shift_) < accuracy) {
      value = OdValue(OdDbDate{result});
      value.setFormat(format_);
    }
    return true;
  }

 private:
  template <class... A>
  double fail(std::wstring_view pattern, const A&... arguments) {
    if (problem_.empty()) problem_ = formatText(pattern, arguments...);
    at_ = text_.size();
    return 0;
  }
  double failForUnits(const OdString& unit, const OdString& other) {
    return fail(Text{0, L"The cells have different units: %s and %s."}, unit, other);
  }
  void skipBlanks() {
    while (at_ < text_.size() && std::iswspace(wint_t(text_[at_]))) ++at_;
  }
  bool take(wchar_t c) {
    skipBlanks();
    if (at_ >= text_.size() || text_[at_] != c) return false;
    ++at_;
    return true;
  }
  void need(wchar_t c) {
    if (!take(c)) fail(Text{0, L"\"%c\" is missing."}, c);
  }

  // Each of these functions leaves the unit of its result in `unit_`, if it is known.
  double sum() {
    double value = product();
    OdString unit = unit_;
    for (bool adds; (adds = take(L'+')) || take(L'-');) {
      const double next = product();
      value += adds ? next : -next;
      if (unit.empty()) unit = unit_;
      if (!unit_.empty() && unit_ != unit) failForUnits(unit, unit_);
    }
    unit_ = unit;
    return value;
  }
  double product() {
    double value = power();
    for (bool multiplies; (multiplies = take(L'*')) || take(L'/');) {
      const double next = power();
      if (!multiplies && next == 0) return fail(Text{0, L"Division by zero."});
      value = multiplies ? value * next : value / next;
      unit_.clear();  // unknown: a plain number may be a price per metre
    }
    return value;
  }
  // As in CAL and workbooks: 2^3^2 is 64, -2^2 is 4.
  double power() {
    double value = signedOperand();
    while (take(L'^')) {
      value = std::pow(value, signedOperand());
      unit_.clear();
    }
    return value;
  }
  double signedOperand() {
    const ScopedValue level(allDepths_, allDepths_ + 1);
    if (++depth_ > deepest || allDepths_ > deepestOfAll) return fail(Text{0, L"The formula is nested too deeply."});
    double value = take(L'-') ? -signedOperand() : take(L'+') ? signedOperand() : operand();
    if (take(L'%')) value /= 100;
    --depth_;
    return value;
  }

  double operand() {
    unit_.clear();
    if (take(L'(')) {
      const double value = sum();
      need(L')');
      return value;
    }
    if (at_ >= text_.size() || text_[at_] == L')') return fail(Text{0, L"The formula is incomplete."});
    if (std::iswdigit(wint_t(text_[at_])) || text_[at_] == L'.') return number();
    const std::wstring_view name = word();
    if (name.empty()) return fail(Text{0, L"\"%s\" is not valid."}, text_.substr(at_));
    if (equalNoCase(name, L"Table")) return otherTable();
    return cellOrFunction(name, {});
  }

  double number() {
    const size_t start = at_;
    while (at_ < text_.size() && (std::iswdigit(wint_t(text_[at_])) || text_[at_] == L'.')) ++at_;
    if (at_ < text_.size() && (text_[at_] == L'e' || text_[at_] == L'E')) {
      size_t end = at_ + 1;
      if (end < text_.size() && (text_[end] == L'-' || text_[end] == L'+')) ++end;
      if (end < text_.size() && std::iswdigit(wint_t(text_[end]))) {
        while (end < text_.size() && std::iswdigit(wint_t(text_[end]))) ++end;
        at_ = end;
      }
    }
    const OdString digits(text_.substr(start, at_ - start));
    wchar_t* end = nullptr;
    const double value = std::wcstod(digits.c_str(), &end);
    return *end ? fail(Text{0, L"\"%s\" is not a number."}, digits) : value;
  }

  std::wstring_view word() {
    skipBlanks();
    const size_t start = at_;
    while (at_ < text_.size() && text_[at_] < 128 && std::iswalnum(wint_t(text_[at_]))) ++at_;
    return text_.substr(start, at_ - start);
  }

  double otherTable() {
    need(L'(');
    skipBlanks();
    OdDbObjectId table;
    if (text_.substr(std::min(at_, text_.size())).starts_with(placeMark)) {
      at_ += placeMark.size();
      const auto place = size_t(number());
      if (place < objects_.size()) table = objects_[place];
      if (text_.substr(std::min(at_, text_.size())).starts_with(endMark)) at_ += endMark.size();
    } else {
      while (at_ < text_.size() && text_[at_] != L')') ++at_;
    }
    need(L')');
    if (!problem_.empty()) return 0;
    if (!table || table.isErased()) return fail(Text{0, L"The formula refers to a table that does not exist."});
    need(L'.');
    const std::wstring_view name = word();
    if (!equalNoCase(name, L"Evaluate")) return cellOrFunction(name, table);
    need(L'(');
    const double value = cellOrFunction(word(), table);
    need(L')');
    return value;
  }

  double cellOrFunction(std::wstring_view name, OdDbObjectId table) {
    int row = 0, column = 0;
    if (!take(L'(')) {
      if (!readCellAddress(name, row, column)) return fail(Text{0, L"\"%s\" is neither a cell nor a function."}, name);
      Amount amount;
      valueOf(table, row, column, true, amount);
      if (amount.isSure) unit_ = amount.unit;
      return amount.number;
    }
    const bool isSum = equalNoCase(name, L"Sum"), isCount = equalNoCase(name, L"Count");
    if (!isSum && !isCount && !equalNoCase(name, L"Average"))
      return fail(Text{0, L"Cannot find function \"%s\"."}, name);
    Amounts sure, worded;
    do {
      skipBlanks();
      const size_t start = at_;
      int lastRow = 0, lastColumn = 0;
      if (readCellAddress(word(), row, column)) {
        lastRow = row;
        lastColumn = column;
        if (take(L':') && !readCellAddress(word(), lastRow, lastColumn))
          return fail(Text{0, L"The range is incomplete."});
        if (row > lastRow) std::swap(row, lastRow);
        if (column > lastColumn) std::swap(column, lastColumn);
        // Check the last cell first, so that a range beyond the table isn't iterated over.
        Amount amount;
        valueOf(table, lastRow, lastColumn, false, amount);
        for (int r = row; r <= lastRow && problem_.empty(); ++r) {
          for (int c = column; c <= lastColumn && problem_.empty(); ++c) {
            if (valueOf(table, r, c, false, amount)) (amount.isSure ? sure : worded).add(amount);
          }
        }
      } else {
        at_ = start;
        const double value = sum();
        sure.add({value, unit_});
      }
    } while (problem_.empty() && take(L','));
    // A number followed by any word counts only if no cell has a plain number or a known unit: "2026 Budget" above
    // 1,200 is a heading, but a list of "3 pcs" and "4 pcs" has a sum.
    const auto& [total, count, unit, otherUnit] = sure.count ? sure : worded;
    if (!isCount && !otherUnit.empty()) return failForUnits(unit, otherUnit);
    if (sure.count && worded.count)
      remark_ =
          formatText(Text{0, L"Cells ignored because the text after the number is not a unit: %d."}, worded.count);
    need(L')');
    unit_ = isCount || !sure.count ? OdString() : unit;
    if (isCount) return double(count);
    if (isSum) return total;
    return count ? total / double(count) : fail(Text{0, L"There are no numbers to average."});
  }

  struct Amount {
    double number = 0;
    OdString unit{};
    bool isSure = true;  // false: an unknown word follows the number
  };
  struct Amounts {
    double total = 0;
    int64_t count = 0;
    OdString unit{}, otherUnit{};
    void add(const Amount& amount) {
      total += amount.number;
      ++count;
      if (unit.empty()) unit = amount.unit;
      if (!amount.unit.empty() && amount.unit != unit) otherUnit = amount.unit;
    }
  };

  // Returns whether the cell contains a number.
  bool valueOf(OdDbObjectId table, int row, int column, bool isNeeded, Amount& amount) {
    const CellAmount* cell = read(table, row, column);
    if (!cell) return false;
    if (cell->kind == CellAmount::kUnclear || (isNeeded && cell->kind == CellAmount::kNone))
      fail(Text{0, L"Cell %s%d does not contain a number."}, columnLetters(column), row + 1);
    if (cell->kind < CellAmount::kNumber) return false;
    amount = {cell->number, cell->unit, cell->isSure};
    if (takesShown_) {
      amount.number *= cell->factor;
      amount.unit += cell->shownUnit;
    }
    if (amount.unit == L"%") {  // 8% is 0.08
      amount.number /= 100;
      amount.unit.clear();
    }
    if (format_.empty() || ValueFormat(cell->format).precision > ValueFormat(format_).precision) format_ = cell->format;
    if (cell->kind != CellAmount::kDate) return true;
    hasDates_ = true;
    amount.number += shift_;
    return true;
  }

  // Null if the cell can't be read.
  const CellAmount* read(OdDbObjectId table, int row, int column) {
    FieldBudget::take(1);
    if (FieldBudget::isSpent()) {
      fail(tooMuch);
      return nullptr;
    }
    if (!cells_) {
      fail(Text{0, L"There are no cells to refer to."});
      return nullptr;
    }
    const std::tuple place(table, row, column);
    if (const auto known = cells_->amounts.find(place); known != cells_->amounts.end()) return &known->second;
    OdValue value;
    OdString problem;
    if (!cells_->cell(table, row, column, value, problem)) {
      fail(L"%s", problem);
      return nullptr;
    }
    return &(cells_->amounts[place] = amountOf(value));
  }

  static CellAmount amountOf(const OdValue& value) {
    CellAmount cell;
    if (value.isNumber() || value.dataType() == OdValue::kDate) {
      const ValueFormat shown(value.getFormat());
      cell.kind = value.dataType() == OdValue::kDate ? CellAmount::kDate : CellAmount::kNumber;
      cell.number = value.dataType() == OdValue::kLong ? double(value.integer()) : value.real();
      cell.factor = shown.factor;
      cell.shownUnit = OdString(shown.prefix + shown.suffix).trim();
      if (value.unitType() == OdValue::kAngle && shown.angleUnits >= 0) {
        cell.number *= 180 / OdaPI;
        cell.unit = degrees;
      } else if (shown.isInFeet()) {
        cell.unit = feet;
      }
      if (cell.kind == CellAmount::kDate || !cell.unit.empty()) cell.format = value.getFormat();
      return cell;
    }
    const OdString words = value.dataType() == OdValue::kString ? value.text() : OdString();
    if (AmountText text; parseQuantityText(words, text) || parseQuantityWithRemark(words, text)) {
      cell.kind = CellAmount::kNumber;
      cell.number = text.value;
      cell.unit = text.symbol;
      cell.isSure = text.symbol.empty() || isUnitText(text.symbol);
    } else if (double angle; words.find(degrees) != words.npos && parseAngleText(words, angle)) {
      cell.kind = CellAmount::kNumber;
      cell.number = angle * 180 / OdaPI;
      cell.unit = degrees;
      cell.format = words.find(L'\'') != words.npos ? L"%au1%pr3" : L"%au0%pr4%zs8";
    } else if (isForeignAmountText(words)) {
      cell.kind = CellAmount::kUnclear;
    }
    return cell;
  }

  static constexpr int deepest = 200, deepestOfAll = 4000;
  static inline int allDepths_ = 0;  // including the formulas of other cells that depend on this one
  std::wstring_view text_;
  const std::vector<OdDbObjectId>& objects_;
  FieldCells* cells_;
  const bool takesShown_;
  size_t at_ = 0;
  int depth_ = 0;
  bool hasDates_ = false;
  double shift_ = 0;  // added to all dates, in days
  OdString unit_, format_, problem_, remark_;
};

// Cuts off the format after \f and returns it without quotation marks.
OdString takeFormat(OdString& code) {
  const size_t mark = code.rfind(L"\\f ");
  if (mark == code.npos) return {};
  const size_t first = code.find(L'"', mark), last = code.rfind(L'"');
  const OdString format =
      first != code.npos && last > first ? OdString(code.substr(first + 1, last - first - 1)) : OdString();
  code.resize(mark);
  code.trim();
  return format;
}

// Bits of %fn: 1 folder, 2 name, 4 extension.
OdString nameOfDrawing(const OdString& format) {
  const size_t mark = format.find(L"%fn");
  const int parts = mark == format.npos ? 0 : int(std::wcstol(format.c_str() + mark + 3, nullptr, 10));
  const OdString folder = textVariable(L"DWGPREFIX"), name = textVariable(L"DWGNAME");
  if (!parts) return name;
  return OdString((parts & 1 ? folder : OdString()) + (parts & 2 ? withoutExtension(name) : OdString()) +
                  (parts & 4 ? fileExtension(name) : OdString()));
}

// Variables whose names in fields differ from those of the system variables.
OdValue variableValue(OdString name, const OdString& format, const OdDbDatabase* database, OdDbObjectId block,
                      FieldPart& part) {
  if (equalNoCase(name, L"Filename")) return OdValue(nameOfDrawing(format));
  if (database) {
    const auto sheet = open<OdDbLayout>(layoutOf(*database, block));
    OdValue value;
    if (drawingField(name, *database, sheet.get(), value)) return value;
  }
  if (equalNoCase(name, L"Login")) name = L"LOGINNAME";
  OdResBuf value;
  if (!getVariableForText(name, value)) {
    part.problem = formatText(Text{0, L"Cannot find variable \"%s\"."}, name);
    part.isKnown = false;
    return OdValue(OdString(unknownField));
  }
  if (std::holds_alternative<int64_t>(value.value)) return OdValue(value.integer());
  if (std::holds_alternative<double>(value.value)) return OdValue(value.real());
  if (std::holds_alternative<OdGePoint3d>(value.value)) return OdValue(value.point());
  return OdValue(value.text());
}

// Evaluates one code without its marks. Errors are stored in `part`.
OdValue evaluateCode(OdString code, const FieldText& field, FieldCells* cells, const OdDbDatabase* database,
                     OdDbObjectId block, FieldPart& part, size_t& letters) {
  // The name may have a version: "\AcVar Date" or "\AcVar.17.2 Date".
  const auto isCalled = [&](std::wstring_view name) {
    if (!code.starts_with(name)) return false;
    code =
        OdString(code.substr(code[name.size()] == L'.' ? std::min(code.find(L' '), code.size()) : name.size())).trim();
    return true;
  };
  const auto isUnknown = [&] {
    part.problem = formatText(Text{0, L"Unknown field \"%s\"."}, code);
    part.isKnown = false;
    return OdValue(OdString(unknownField));
  };
  if (isCalled(L"\\AcDiesel")) {
    if (code.find(L"%<") != code.npos) return isUnknown();
    const OdString tab = database ? nameOfObject(layoutOf(*database, block)) : OdString();
    return OdValue(evaluateMacro(code, tab, letters, part.isKnown));
  }
  OdString format = takeFormat(code);
  OdValue value;
  if (isCalled(L"\\AcExpr")) {
    const bool takesShown = format.replace(asShown, L"") > 0;
    if (!Expression(code, field.objects, cells, takesShown).evaluate(value, part.problem, part.remark))
      return OdValue(OdString(unknownField));
    if (!suits(format, value)) return value;
  } else if (isCalled(L"\\AcVar")) {
    value = variableValue(code, format, database, block, part);
    part.stays = equalNoCase(code, L"PlotDate");
  } else if (isCalled(L"\\AcObjProp")) {
    const size_t place = code.find(placeMark), dot = code.find(L").");
    const auto index = place == code.npos ? field.objects.size()
                                          : size_t(std::wcstoul(code.c_str() + place + placeMark.size(), nullptr, 10));
    const OdString name = dot == code.npos ? OdString() : OdString(code.substr(dot + 2)).trim();
    if (index >= field.objects.size() || !field.objects[index] || field.objects[index].isErased()) {
      part.problem = Text{0, L"The field refers to an object that does not exist."};
    } else if (!fieldProperty(field.objects[index], name, value)) {
      part.problem = formatText(Text{0, L"The object has no property \"%s\"."}, name);
      part.isKnown = false;
    }
    if (!part.problem.empty()) return OdValue(OdString(unknownField));
  } else {
    return isUnknown();
  }
  if (value.unitType() == OdValue::kAngle && format.empty()) format = L"%au5";
  // In the format of a number, angles are in degrees.
  if (value.unitType() == OdValue::kAngle && ValueFormat(format).angleUnits < 0) value.convertTo(OdValue::kDouble);
  value.setFormat(format);
  return value;
}

}  // namespace

bool suits(const OdString& format, const OdValue& value) {
  return !format.empty() && ValueFormat(format).datePattern.empty() != (value.dataType() == OdValue::kDate);
}

bool leavesFormatOpen(const FieldPart& part) {
  OdString code = part.code, format = takeFormat(code);
  format.replace(asShown, L"");
  return !part.stays && format.empty();
}

// False if the field was copied to another drawing without the objects that it refers to.
static bool hasItsObjects(const OdString& code, const std::vector<OdDbObjectId>& objects) {
  for (size_t at = 0; (at = code.find(placeMark, at)) != code.npos;) {
    at += placeMark.size();
    const auto place = size_t(std::wcstoul(code.c_str() + at, nullptr, 10));
    if (place < objects.size() && !objects[place]) return false;
  }
  return true;
}

FieldBudget::FieldBudget() : outer_(std::exchange(budget, budget ? budget : this)) {}
FieldBudget::~FieldBudget() { budget = outer_; }
bool FieldBudget::isSpent() { return budget && !budget->left_; }
void FieldBudget::take(size_t steps) {
  if (!budget || !budget->left_) return;
  budget->left_ -= std::min(budget->left_, steps);
  if (!budget->left_)
    kvutPrintf(Text{0, L"\nToo many fields to update at once. The remaining fields were not updated."});
}

FieldResult evaluateField(const FieldText& field, FieldCells* cells, const OdDbDatabase* database, OdDbObjectId block,
                          FieldCodes which) {
  FieldResult result;
  std::map<std::wstring_view, std::vector<const FieldPart*>> last;
  for (const FieldPart& part : field.last) last[part.code].push_back(&part);
  const FieldPart* next = nullptr;  // the codes are mostly in the same order as before
  size_t at = 0, count = 0, letters = mostResultLetters;
  OdString around;
  const auto takeWords = [&](size_t end) {
    const OdString words(field.code.substr(at, end - at));
    result.text += words;
    around += words;
    if (!words.empty()) result.parts.push_back({{}, words});
  };
  for (const auto& [start, end] : fieldsIn(field.code)) {
    takeWords(start);
    at = end;
    FieldPart part{field.code.substr(start, end - start), {}};
    const OdString inner(part.code.substr(2, part.code.size() - 4));
    if (!FieldBudget::isSpent()) part.value = evaluateCode(inner, field, cells, database, block, part, letters);
    const bool isLeftOut = FieldBudget::isSpent();
    if (isLeftOut) {
      part.value = OdValue(OdString(unknownField));
      part.problem = tooMuch;
    }
    part.isKnown &= hasItsObjects(inner, field.objects);
    part.text = part.value.format();
    if (part.text.size() > letters) {  // results may contain each other and grow exponentially
      part.problem = Text{0, L"The field is too long."};
      part.value = OdValue(part.text = unknownField);
    }
    const bool isNew = part.stays && which == FieldCodes::kWithPlotDate && !isLeftOut;
    part.stays |= isLeftOut || !part.isKnown || !(field.moments & ~kOnDemand) ||
                  (which == FieldCodes::kOfObjects && inner.find(placeMark) == inner.npos);
    if (part.stays && !isNew) {
      const FieldPart* shown = nullptr;
      if (const auto same = last.find(part.code); same != last.end()) {
        const auto following = std::ranges::lower_bound(same->second, next);
        shown = following == same->second.end() ? same->second.front() : *following;
      }
      result.stays = true;
      result.isSure &= shown != nullptr;
      if (shown) {
        part.text = shown->text;
        part.value = shown->value;
        part.stored = shown->stored;
        next = shown + 1;
      }
      if (part.text != unknownField) part.problem.clear();
    }
    letters -= std::min(letters, part.text.size());
    result.value = part.value;
    result.text += part.text;
    result.isKnown &= part.isKnown;
    if (result.problem.empty()) result.problem = part.problem;
    if (result.remark.empty()) result.remark = part.remark;
    result.parts.push_back(std::move(part));
    ++count;
  }
  takeWords(field.code.size());
  FieldBudget::take(mostResultLetters - letters);
  if (count != 1 || !around.empty()) result.value = OdValue(result.text);
  return result;
}
