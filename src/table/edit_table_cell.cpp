// EDITTABLECELLL: rows, columns and merged cells of a table, from the command line.
#include "app/command.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"
#include "table/cell_editing.h"
#include "tables/table.h"
#include "windows/resources.h"

namespace {

constexpr Text askTable{52740, L"选择表格:"}, askRange{52741, L"\nCell or range in An:Bn format:"};
constexpr Text badRange{52742, L"\nInvalid cell range. Examples: A, 1, A1, A1:C4."};
constexpr Text notYet{0, L"\nThis can't be done yet."}, cantChange{0, L"\nThe table can't be changed this way."};
constexpr Text askMain{52743, L"[Operation/Content/Format/Style/Datalink/Quit/ExecuteOneAction]:"};
constexpr Text askOperation{52744,
                            L"[BAck/insert ABove/insert BElow/delete ROw/insert LEft/insert RIght/delete COlumn/Merge/"
                            L"Unmerge/insert FOrmula/insert BLock/insert FIeld/BOrder/Quit]:"};
constexpr Text askFormat{52746, L"[BAck/ALignment/BG color/Lock/Unlock/Quit]:"};
constexpr Text askMerge{52748, L"[BAck/merge All/merge Horizontal/merge Vertical/Quit]:"};
constexpr Text askAlignment{52750, L"[BAck/TL/TC/TR/ML/MC/MR/BL/BC/BR/Quit]:"};
constexpr Keywords mainWords{35117, L"Operation Content Format Style Datalink Quit ExecuteOneAction"};
constexpr Keywords operationWords{35118,
                                  L"BAck insertABove insertBElow deleteROw insertLEft insertRIght deleteCOlumn Merge "
                                  L"Unmerge insertFOrmula insertBLock insertFIeld BOrder Quit"};
constexpr Keywords formatWords{35120, L"BAck ALignment BGcolor Lock Unlock Quit"};
constexpr Keywords mergeWords{35122, L"BAck mergeAll mergeHorizontal mergeVertical Quit"};
constexpr Keywords alignmentWords{35124, L"BAck TL TC TR ML MC MR BL BC BR Quit"};
constexpr HostStatus quits = HostStatus(-5003);

class CKvEditTableCellCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"EditTableCellCmd"; }
  int execute() override;
  HostStatus askCells();
  HostStatus operation();
  HostStatus merge();
  HostStatus format();
  HostStatus align();
  void change(const std::function<OdResult(OdDbTable&)>& how);

  OdDbObjectId table_;
  int top_ = 0, left_ = 0, bottom_ = 0, right_ = 0;
};

HostStatus ask(const Text& prompt, const Keywords& words, int& choice) {
  OdString word;
  kvedInitGet(0, words);
  const HostStatus status = kvedGetKword(L"\n" + OdString(prompt), word);
  if (status != RTNORM) return status;
  if (word.empty()) return RTNONE;
  choice = chosenKeyword(words);
  return equalNoCase(word, L"Quit") ? quits : equalNoCase(word, L"BAck") ? RTNONE : RTNORM;
}

bool ends(HostStatus status) { return status == quits || status == RTCAN; }

int CKvEditTableCellCmd::execute() {
  OdGePoint3d point;
  kvedInitGet(kNoEnter);
  if (HostStatus status = askPoint(askTable, point); status != RTNORM) return status;
  PickedCell picked;
  if (!cellUnder(point, picked)) return RTNONE;
  table_ = picked.table;
  if (refuseLocked(table_)) return RTCAN;
  if (HostStatus status = askCells(); status != RTNORM) return status;
  while (true) {
    enum { kOperation = 1, kFormat = 3 };
    int choice = 0;
    HostStatus status = ask(askMain, mainWords, choice);
    if (status != RTNORM) return status;
    if (choice == kOperation) {
      status = operation();
    } else if (choice == kFormat) {
      status = format();
    } else {
      kvutPrintf(notYet);
    }
    if (ends(status)) return status;
  }
}

// "B2" or "A1:C4", in any order of the corners.
HostStatus CKvEditTableCellCmd::askCells() {
  while (true) {
    OdString text;
    if (HostStatus status = kvedGetString(false, askRange, text); status != RTNORM) return status;
    const auto isCell = [&](size_t at) {
      return text.size() >= at + 2 && std::iswalpha(wint_t(text[at])) && text[at] < 128 && text[at + 1] >= L'1' &&
             text[at + 1] <= L'9';
    };
    const bool isRange = text.size() == 5 && text[2] == L':' && isCell(3);
    if (isCell(0) && (text.size() == 2 || isRange)) {
      const size_t second = isRange ? 3 : 0;
      const auto column = [&](size_t at) { return int(std::towupper(wint_t(text[at])) - L'A'); };
      const auto row = [&](size_t at) { return int(text[at + 1] - L'1'); };
      std::tie(left_, right_) = std::minmax({column(0), column(second)});
      std::tie(top_, bottom_) = std::minmax({row(0), row(second)});
      auto table = open<OdDbTable>(table_);
      if (table && bottom_ < table->numRows() && right_ < table->numColumns()) return RTNORM;
    }
    kvutPrintf(badRange);
  }
}

void CKvEditTableCellCmd::change(const std::function<OdResult(OdDbTable&)>& how) {
  auto table = open<OdDbTable>(table_, OdDb::kForWrite);
  if (!table || how(*table) != eOk) kvutPrintf(cantChange);
}

HostStatus CKvEditTableCellCmd::operation() {
  enum { kAbove = 2, kBelow, kDeleteRow, kLeft, kRight, kDeleteColumn, kMerge, kUnmerge };
  while (true) {
    int choice = 0;
    if (HostStatus status = ask(askOperation, operationWords, choice); status != RTNORM) return status;
    const int rows = bottom_ - top_ + 1, columns = right_ - left_ + 1;
    switch (choice) {
      case kAbove:  // the same cells stay chosen
        change([&](OdDbTable& table) {
          const OdResult result = table.insertRows(top_, rows, top_);
          if (result == eOk) top_ += rows, bottom_ += rows;
          return result;
        });
        break;
      case kBelow:
        change([&](OdDbTable& table) { return table.insertRows(bottom_ + 1, rows, bottom_); });
        break;
      case kDeleteRow:
        change([&](OdDbTable& table) { return table.deleteRows(top_, rows); });
        break;
      case kLeft:
        change([&](OdDbTable& table) {
          const OdResult result = table.insertColumns(left_, columns, left_);
          if (result == eOk) left_ += columns, right_ += columns;
          return result;
        });
        break;
      case kRight:
        change([&](OdDbTable& table) { return table.insertColumns(right_ + 1, columns, right_); });
        break;
      case kDeleteColumn:
        change([&](OdDbTable& table) { return table.deleteColumns(left_, columns); });
        break;
      case kMerge:
        if (HostStatus status = merge(); ends(status)) return status;
        break;
      case kUnmerge:
        change([&](OdDbTable& table) {
          for (int row = top_; row <= bottom_; ++row) {
            for (int column = left_; column <= right_; ++column) table.unmergeCells(row, column);
          }
          return eOk;
        });
        break;
      default:
        kvutPrintf(notYet);
    }
  }
}

HostStatus CKvEditTableCellCmd::merge() {
  enum { kAll = 2, kHorizontal, kVertical };
  int choice = 0;
  if (HostStatus status = ask(askMerge, mergeWords, choice); status != RTNORM) return status;
  change([&](OdDbTable& table) {
    if (choice == kAll) return table.mergeCells(top_, left_, bottom_, right_);
    OdResult result = eOk;
    for (int row = top_; choice == kHorizontal && row <= bottom_ && !result; ++row) {
      result = table.mergeCells(row, left_, row, right_);
    }
    for (int column = left_; choice == kVertical && column <= right_ && !result; ++column) {
      result = table.mergeCells(top_, column, bottom_, column);
    }
    return result;
  });
  return RTNORM;
}

HostStatus CKvEditTableCellCmd::format() {
  enum { kAlignment = 2 };
  while (true) {
    int choice = 0;
    HostStatus status = ask(askFormat, formatWords, choice);
    if (status != RTNORM) return status;
    if (choice != kAlignment) {
      kvutPrintf(notYet);
    } else if (status = align(); ends(status)) {
      return status;
    }
  }
}

HostStatus CKvEditTableCellCmd::align() {
  int choice = 0;
  if (HostStatus status = ask(askAlignment, alignmentWords, choice); status != RTNORM) return status;
  change([&](OdDbTable& table) {
    for (int row = top_; row <= bottom_; ++row) {
      for (int column = left_; column <= right_; ++column) {
        CellFormat own;
        own.own = CellFormat::kAlignment;
        own.alignment = choice - 1;  // behind the way back
        table.setFormat(row, column, own);
      }
    }
    return eOk;
  });
  return RTNORM;
}

ANNOUNCE_COMMAND(CKvEditTableCellCmd);

}  // namespace
