// Evaluates the formulas and other fields in the cells of a table.
#include <cmath>

#include "core/translation.h"
#include "core/value_format.h"
#include "core/variables.h"
#include "entities/mtext.h"
#include "tables/cell_address.h"
#include "tables/field_evaluation.h"
#include "tables/table.h"

// Default format for results: all digits if there are few, otherwise the drawing's precision.
static OdString formatOfResult(double value) {
  constexpr int fewest = 2, usual = 4, most = 8;
  // Tests whether the number ends within four decimals. 0.125 gives 1250 and does; 1/3 gives
  // 3333.33 and doesn't. The tolerance grows with the number, as rounding errors do.
  const double shifted = std::abs(value) * 1e4;
  const bool endsSoon = std::abs(shifted - std::round(shifted)) <= 1e-11 * std::max(1.0, shifted);
  // With LUPREC 2, 0.00123 starts at two decimals and the loop below raises them to four, which
  // shows 0.0012.
  int decimals = endsSoon ? usual : std::clamp<int>(shortVariable(L"LUPREC"), fewest, most);
  // Small numbers keep two significant digits.
  while (!endsSoon && decimals < most && std::abs(value) * std::pow(10, decimals - 1) < 1) ++decimals;
  return formatText(L"%%lu2%%pr%d%%zs8", decimals);
}

// Formats a result as its cell shows numbers.
static void formatIn(const CellFormat& cell, FieldPart& part) {
  OdValue& result = part.value;
  // A format that the field brought along stays if the cell's format doesn't suit the value.
  if (!result.getFormat().empty() && !suits(cell.format, result)) return;
  const bool isNumber = result.dataType() == OdValue::kDouble;
  // Numbers from 1e11 on are left to the cell's format below.
  if (isNumber && cell.format.empty() && cell.dataType != OdValue::kLong && std::abs(result.real()) < 1e11)
    return result.setFormat(formatOfResult(result.real()));
  CellFormat look = cell;
  // A formula that uses the shown numbers includes the cell's factor already, and its 0.08 is 8%.
  if (part.code.find(asShown) != part.code.npos && !part.stays) {
    ValueFormat format(look.format);
    if (isNumber && OdString(format.prefix + format.suffix).trim() == L"%") result = OdValue(result.real() * 100);
    // The factor is taken out of the format, since it would otherwise be applied a second time.
    if (std::exchange(format.factor, 1) != 1) look.format = format.format();
  }
  result.setFormat(look.formatOf(result));
}

// Formats numbers within a text that also contains letters and format codes. The value keeps its full precision for
// other formulas.
static void formatNumbers(FieldResult& result, const CellFormat& look) {
  // The text is put together again from all parts, as the formatted numbers may differ in length.
  result.text.clear();
  for (FieldPart& part : result.parts) {
    if (part.value.dataType() == OdValue::kDouble && part.value.getFormat().empty()) {
      formatIn(look, part);
      part.text = part.value.format();
    }
    result.text += part.text;
  }
}

// Formats of fields usually leave the decimal sign open: numbers then use that of their cell.
static void takeDecimalSign(FieldResult& result, const CellFormat& cell) {
  const ValueFormat shown(cell.format);
  if (shown.decimalSign.empty()) return;
  result.text.clear();
  for (FieldPart& part : result.parts) {
    ValueFormat own(part.value.getFormat());
    if (part.value.isNumber() && !part.value.getFormat().empty() && own.decimalSign.empty() && !part.stays) {
      own.decimalSign = shown.decimalSign;
      // If the field groups thousands with the sign that now separates decimals, as in 1,234,50,
      // the cell's sign for thousands is used instead.
      if (own.thousandsSign == own.decimalSign) own.thousandsSign = shown.thousandsSign;
      part.value.setFormat(own.format());
      part.text = part.value.format();
    }
    result.text += part.text;
  }
  // With a single part, the whole result has the same value and must follow its new format.
  if (result.parts.size() == 1) result.value = result.parts.front().value;
}

static OdValue withoutFormat(OdValue value) {
  value.setFormat({});
  value.setUnitType(OdValue::kUnitless);
  return value;
}

// Evaluates the formulas of a table lazily, since they may depend on each other.
class OdDbTable::Formulas final : public FieldCells {
 public:
  // With `othersStand`, all cells count as done, so references get their stored values and nothing
  // else is evaluated.
  explicit Formulas(OdDbTable& table, OdDbObjectId sheet = {}, std::optional<FieldMoment> moment = {},
                    bool othersStand = false)
      : table_(table),
        layout_(sheet ? sheet : table.ownerId()),
        moment_(moment),
        states_(table.cells_.size(), othersStand ? kDone : kWaits) {}

  void evaluateAll() {
    for (int row = 0; row < table_.numRows(); ++row) {
      // The right side runs first, so a change that a nested call records in the same variable
      // isn't lost.
      for (int column = 0; column < table_.numColumns(); ++column) isChanged_ |= evaluate(row, column);
    }
    if (isChanged_) table_.changed(false);
  }
  FieldResult evaluate(int row, int column, const FieldText& field) {
    // Marked as running, so that a field which refers to its own cell gets a message instead of
    // the old value.
    states_[size_t(row) * table_.widths_.size() + size_t(column)] = kRuns;
    return evaluateField(field, this, table_.database(), layout_);
  }

 private:
  // kRuns marks the cells whose evaluation has begun but not ended. Reaching one of them again
  // means that formulas depend on each other in a circle.
  enum State : uint8_t { kWaits, kRuns, kDone };

  // Returns whether this cell has changed. Cells that were already evaluated through a reference
  // return false, since cell() has recorded their change.
  bool evaluate(int row, int column) {
    State& state = states_[size_t(row) * table_.widths_.size() + size_t(column)];
    if (state != kWaits) return false;
    state = kRuns;
    bool isChanged = false;
    for (size_t k = 0; k < table_.cell(row, column).contents.size(); ++k) {
      if (!isMeant(table_.cell(row, column).contents[k])) continue;
      // A copy, since evaluateField may come back through cell() and write results to other cells
      // of this table.
      const TableContent content = table_.cell(row, column).contents[k];
      FieldResult result = evaluateField(content.field, this, table_.database(), layout_,
                                         moment_ == kWhenPlotted ? FieldCodes::kWithPlotDate : FieldCodes::kAll);
      const bool isNew = content.shown.empty();
      // An uncertain result doesn't replace one that is already shown, but a new field accepts it.
      if (!isNew && (!result.isSure || (result.stays && result.text == content.shown))) continue;
      const CellFormat look = table_.format(row, column);
      takeDecimalSign(result, look);
      const bool isOpen = result.value.getFormat().empty() || leavesFormatOpen(result.parts.front());
      if (isOpen && result.value.dataType() != OdValue::kString) {
        OdValue& value = result.parts.front().value;
        if (look.dataType == OdValue::kDouble) value.convertTo(OdValue::kDouble, look.unitType);
        formatIn(look, result.parts.front());
        result.value = value;
        if (result.value.format() != result.text && content.field.code.starts_with(L"%<"))
          result.text = result.value.format();
      } else if (result.parts.size() > 1) {
        formatNumbers(result, look);
      }
      const bool isSameText = result.text == content.shown;
      // Regenerating also updates the texts of equal values, since the drawing's units may have changed.
      const bool isSame = moment_ == kWhenRegenerated ? isSameText
                          : moment_ ? isSameText || withoutFormat(result.value) == withoutFormat(content.value)
                                    : result.value == content.value && isSameText && result.problem == content.problem;
      if (isSame) continue;
      if (!result.remark.empty()) kvutPrintf(L"\n" + result.remark);
      // Write access is requested at the first change, so a table whose fields are all up to date
      // isn't touched.
      if (!isChanged) table_.assertWriteEnabled();
      isChanged = true;
      TableContent& now = table_.cell(row, column).contents[k];
      now.value = result.value;
      now.shown = result.text;
      now.problem = result.problem;
      if (result.parts.size() == 1) result.parts.front().text = result.text;
      // Only parts that stay are kept for the next evaluation; the others are computed again from
      // their code.
      std::erase_if(result.parts, [](const FieldPart& part) { return !part.stays; });
      now.field.last = std::move(result.parts);
      table_.cell(row, column).needs = -1;
    }
    state = kDone;
    return isChanged;
  }

  // Formulas are updated whenever their cells change, other fields only at the moments they specify.
  bool isMeant(const TableContent& content) const {
    if (content.type != TableContent::kField) return false;
    constexpr std::wstring_view mark = L"%<\\Ac", formula = L"%<\\AcExpr";
    const OdString& code = content.field.code;
    // Skips codes that are formulas. If nothing else is found, the content consists of formulas
    // and is evaluated when no moment is given.
    size_t at = code.find(mark);
    while (at != code.npos && code.substr(at, formula.size()) == formula) at = code.find(mark, at + 1);
    if (at == code.npos) return !moment_;
    return moment_ ? changesAt(*moment_, content.field.moments)
                   : content.shown.empty() || (content.field.moments & ~kOnDemand) != 0;
  }

  // Called by evaluateField for each reference. A cell of this table is evaluated first if it
  // still waits, which leads back here for its own references. If A1 uses B1 and B1 uses A1, the
  // second request for A1 finds it running and reports the circle. Cells of other tables are read
  // as they are. An empty cell returns true and leaves `value` as it was.
  bool cell(OdDbObjectId id, int row, int column, OdValue& value, OdString& problem) override {
    const bool isOwn = !id || id == table_.objectId();
    Opened<OdDbTable> other;
    if (!isOwn && !(other = open<OdDbTable>(id))) {
      problem = Text{0, L"The other table cannot be read."};
      return false;
    }
    const OdDbTable& table = isOwn ? table_ : *other;
    if (!table.has(row, column)) {
      problem = formatText(Text{0, L"The table has no cell %s%d."}, columnLetters(column), row + 1);
      return false;
    }
    if (table.isCovered(row, column)) return true;  // contents hidden by merged cells count as empty
    if (isOwn) {
      if (states_[size_t(row) * table_.widths_.size() + size_t(column)] == kRuns) {
        problem = formatText(Text{0, L"The cell %s%d refers to itself."}, columnLetters(column), row + 1);
        return false;
      }
      // Each dependency nests several calls, so the limit bounds the use of the stack in long
      // chains.
      constexpr int deepest = 800;
      if (depth_ > deepest) {
        problem = Text{0, L"Too many formulas depend on each other."};
        return false;
      }
      ++depth_;
      isChanged_ |= evaluate(row, column);
      --depth_;
    }
    // The first content that isn't a block counts; its value is passed on even if it has a
    // problem.
    for (const TableContent& content : table.contents(row, column)) {
      if (content.type == TableContent::kBlock) continue;
      value = content.value;
      // remove format codes such as those for fonts
      if (value.dataType() == OdValue::kString && value.text().find(L'\\') != OdString::npos) {
        OdDbMText plain;
        plain.setContents(value.text());
        value = OdValue(plain.text());
      }
      if (!content.problem.empty()) {
        problem = content.problem;
        return false;
      }
      break;
    }
    return true;
  }

  const FieldBudget budget_;
  OdDbTable& table_;
  const OdDbObjectId layout_;
  const std::optional<FieldMoment> moment_;  // empty: a table or an object has changed
  bool isChanged_ = false;
  // One state per cell, row by row like the cells themselves.
  std::vector<State> states_;
  int depth_ = 0;
};

void OdDbTable::evaluateFields(OdDbObjectId sheet) { Formulas(*this, sheet).evaluateAll(); }

void OdDbTable::updateFields(FieldMoment moment, OdDbObjectId sheet) {
  Formulas(*this, sheet, moment).evaluateAll();
  // Evaluation may have made the table stale; the fields may then also refer to other objects than
  // before.
  if (isStale_) {
    update(sheet);
    listenToFields();
  }
}

// Evaluates a field as if it were in this cell, without storing the result.
FieldResult OdDbTable::evaluate(int row, int column, const FieldText& field) {
  return Formulas(*this, {}, {}, true).evaluate(row, column, field);
}

void OdDbTable::listenToFields() const {
  std::vector<OdDbObjectId> all;
  for (const Cell& one : cells_) {
    for (const TableContent& content : one.contents) {
      all.insert(all.end(), content.field.objects.begin(), content.field.objects.end());
    }
  }
  // Sorting puts equal ids next to each other, which std::unique needs to remove the duplicates.
  std::sort(all.begin(), all.end());
  all.erase(std::unique(all.begin(), all.end()), all.end());
  for (OdDbObjectId id : all) {
    if (!id || id == objectId() || id.isErased()) continue;
    auto object = open<OdDbObject>(id);
    if (!object || object->hasPersistentReactor(objectId())) continue;
    // Closes the object before it is opened again for writing.
    object = {};
    if (auto changed = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer))
      changed->addPersistentReactor(objectId());
  }
}
