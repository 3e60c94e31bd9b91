/*
 * Edits field codes as text: exchanges object indices and ids, sets formats, carries over last
 * results and adapts cell addresses after cells were moved. For the last, moveCells hands each
 * formula to a MovedFormula, which copies it in a single pass and changes only addresses of the
 * given table.
 */
#include "tables/field_text.h"

#include <array>
#include <set>

#include "core/variables.h"
#include "database/database.h"
#include "graphics/edited_text.h"
#include "tables/cell_address.h"
#include "tables/field_marks.h"

static constexpr std::wstring_view numberMark = L"%<\\_ObjId ";

bool changesAt(FieldMoment moment, int moments) {
  // With FIELDEVAL 31 and kWhenOpened, the mask is 31 & (1 | 4) = 5: a field with moments 2 isn't
  // updated, one with moments 4 is.
  return (moments & shortVariable(L"FIELDEVAL") & (moment | kWhenPlotted)) != 0;
}

OdString withFormat(const OdString& code, const OdString& format) {
  // rfind returns npos for what is absent, so the minimum is the start of an old format or else
  // the end mark.
  const size_t end = std::min(code.rfind(L"\\f "), code.rfind(L">%"));
  return OdString(code.substr(0, end)).trim() + L" \\f \"" + format + L"\">%";
}

// ---- Object ids and indices ----

static OdDbObjectId objectOfNumber(int64_t number, const OdDbDatabase* database) {
  OdDbObjectId id;
  if (!number) return id;
  id.setFromOldId(number);
  // An id from another drawing becomes null, so that the list refers to objects of this database
  // only.
  return id && id.database() == database ? id : OdDbObjectId();
}

OdString FieldText::withNumbers() const {
  return changeMarks(code, placeMark, [&](uint64_t place, const OdString&) {
    // An index outside the list becomes 0, which objectOfNumber reads as a null id.
    return withMark(numberMark, place < objects.size() ? uint64_t(objects[place].asOldId()) : 0);
  });
}

FieldText FieldText::fromNumbers(const OdString& code, const OdDbDatabase* database) {
  FieldText field;
  ObjectPlaces places(field.objects);
  field.code = changeMarks(code, numberMark, [&](uint64_t number, const OdString&) {
    return withMark(placeMark, places.of(objectOfNumber(int64_t(number), database)));
  });
  return field;
}

void FieldText::takeResultsFrom(const FieldText& before) {
  std::set<std::wstring_view> codes;
  // The set holds views into `code`, which must not change while they are in use.
  for (const auto& [start, end] : fieldsIn(code)) codes.insert(std::wstring_view(code).substr(start, end - start));
  for (const FieldPart& part : before.last)
    if (codes.contains(part.code)) {
      last.push_back(part);
      // The moments are taken over only if at least one earlier code is still there.
      moments = before.moments;
    }
}

// ---- Moved cells ----

namespace {

// One formula without its mark. Cell addresses occur alone, after "Table(…)." or inside its "Evaluate(…)".
class MovedFormula {
 public:
  // Keeps a view and references, so the text, the field and the function must outlive this object.
  MovedFormula(std::wstring_view text, const FieldText& field, OdDbObjectId table, const FieldText::Mover& move)
      : text_(text), field_(field), table_(table), move_(move) {}

  OdString result() {
    // The format is copied unchanged, since its letters and digits could look like addresses.
    while (at_ < text_.size() && !text_.substr(at_).starts_with(L"\\f ")) {
      if (text_.substr(at_).starts_with(placeMark)) {
        takeTable();
      } else if (isLetter(text_[at_])) {
        takeWord();
      } else {
        if (text_[at_] == L'(') ++depth_;
        // `outside_` is the depth around an open "Evaluate(…)", or -1 without one. In
        // "Evaluate(A1)" at depth 0, the closing parenthesis brings the depth from 1 back to 0,
        // and addresses belong to the formula's own table again.
        if (text_[at_] == L')' && --depth_ == outside_) {
          inside_ = {};
          outside_ = -1;
        }
        result_ += text_[at_++];
      }
    }
    return result_ + OdString(text_.substr(at_));
  }

 private:
  static bool isLetter(wchar_t c) { return c < 128 && std::iswalnum(wint_t(c)); }
  std::wstring_view wordAt(size_t start) const {
    size_t end = start;
    while (end < text_.size() && isLetter(text_[end])) ++end;
    return text_.substr(std::min(start, text_.size()), end - start);
  }

  void takeTable() {
    const size_t number = at_ + placeMark.size(), end = std::min(text_.find(endMark, number), text_.size());
    const auto place = size_t(std::wcstoul(OdString(text_.substr(number, end - number)).c_str(), nullptr, 10));
    named_ = place < field_.objects.size() ? field_.objects[place] : OdDbObjectId();
    result_ += text_.substr(at_, end - at_);
    // Stops before the end mark, which result() copies. `named_` stays set for the word after the
    // next dot.
    at_ = end;
  }

  void takeWord() {
    const bool isOfNamed = at_ > 0 && text_[at_ - 1] == L'.';
    const std::wstring_view word = wordAt(at_);
    const size_t start = at_;
    at_ += word.size();
    if (isOfNamed && equalNoCase(word, L"Evaluate")) {
      inside_ = named_;
      outside_ = depth_;
    }
    int row, column, lastRow, lastColumn;
    // A name before a parenthesis, such as LOG10, is a function and not a cell.
    const bool isAddress = readCellAddress(word, row, column) && (at_ >= text_.size() || text_[at_] != L'(');
    if (!isAddress || (isOfNamed ? named_ : inside_) != table_) return void(result_ += word);
    lastRow = row;
    lastColumn = column;
    const bool isRange =
        at_ < text_.size() && text_[at_] == L':' && readCellAddress(wordAt(at_ + 1), lastRow, lastColumn);
    if (isRange) at_ += 1 + wordAt(at_ + 1).size();
    // The function gets ordered corners: B9:A2 arrives as A2:B9. `before` is taken after the
    // exchange, so that a range that didn't move keeps its spelling.
    if (row > lastRow) std::swap(row, lastRow);
    if (column > lastColumn) std::swap(column, lastColumn);
    const CellAddresses before{row, column, lastRow, lastColumn};
    if (!move_(row, column, lastRow, lastColumn, isRange)) return void(result_ += L"#REF");
    if (before == CellAddresses{row, column, lastRow, lastColumn})
      return void(result_ += text_.substr(start, at_ - start));
    result_ += columnLetters(column) + std::to_wstring(row + 1);
    if (isRange) result_ += L":" + columnLetters(lastColumn) + std::to_wstring(lastRow + 1);
  }

  using CellAddresses = std::array<int, 4>;
  std::wstring_view text_;
  const FieldText& field_;
  const OdDbObjectId table_;
  const FieldText::Mover& move_;
  size_t at_ = 0;
  int depth_ = 0, outside_ = -1;
  OdDbObjectId named_, inside_;
  OdString result_;
};

}  // namespace

bool FieldText::moveCells(OdDbObjectId table, const Mover& move) {
  constexpr std::wstring_view formulaMark = L"%<\\AcExpr";
  OdString moved;
  size_t copied = 0;
  for (const auto& [start, end] : fieldsIn(code)) {
    const std::wstring_view field = std::wstring_view(code).substr(start, end - start);
    // Leaves `copied` alone, so that other codes are copied along with the text around them.
    if (!field.starts_with(formulaMark)) continue;
    moved += code.substr(copied, start - copied);
    moved += formulaMark;
    moved += MovedFormula(field.substr(formulaMark.size()), *this, table, move).result();
    copied = end;
  }
  moved += code.substr(copied);
  // std::exchange copies `moved` here, as it is still needed for the comparison with the old code.
  return std::exchange(code, moved) != moved;
}
