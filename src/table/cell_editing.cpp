#include "table/cell_editing.h"

#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/text_editing.h"
#include "prompts/refusals.h"
#include "table/formula_text.h"
#include "text/object_texts.h"
#include "windows/choice_box.h"
#include "windows/resources.h"

namespace {

constexpr Text askText{27434, L"\n输入文字: "}, isLocked{27433, L"无法编辑数据已锁定的单元。"};
constexpr Text badValueTitle{0, L"Table - Invalid Table Cell Value"};
constexpr Text badValue{0, L"The entered value is not a valid data type for this table cell. What do you want to do?"};
constexpr Text changeType{0, L"Change the data type"}, changeValue{0, L"Change the value"};
constexpr Text aboutType{0, L"The data type of this table cell will be changed to the data type of the value entered."};
constexpr Text aboutValue{0, L"The value for this table cell can be changed in the editor."};

std::vector<OdString> readCells(const OdDbEntity& entity) {
  const auto& table = static_cast<const OdDbTable&>(entity);
  std::vector<OdString> texts;
  for (int row = 0; row < table.numRows(); ++row) {
    for (int column = 0; column < table.numColumns(); ++column) texts.push_back(table.textString(row, column));
  }
  return texts;
}

bool writeCell(OdDbEntity& entity, size_t index, const OdString& text) {
  auto& table = static_cast<OdDbTable&>(entity);
  return table.setTextString(int(index) / table.numColumns(), int(index) % table.numColumns(), text) == eOk;
}

[[maybe_unused]] const bool known = addTextHolder(OdDbTable::desc(), {TextHolder::kTable, true, readCells, writeCell});

enum class Answer { kCancel, kChangeType, kChangeValue };
Answer askBadValue() {
  CKvSelectMessageboxDlg question;
  question.SetTitleText(badValueTitle);
  question.SetWarnningText(badValue);
  question.AddSelectedItem(changeType, aboutType);
  question.AddSelectedItem(changeValue, aboutValue);
  if (question.DoModal() != IDOK) return Answer::kCancel;
  return question.SelectResult() == 0 ? Answer::kChangeType : Answer::kChangeValue;
}

// Into the content, or a new one behind the others. False: the user has to say something else.
bool store(OdDbTable& table, int row, int column, int index, const OdString& text) {
  std::vector<TableContent> contents = table.contents(row, column);
  TableContent content;
  if (formulaFromText(text, table, content.field)) {
    content.type = TableContent::kField;
  } else if (text.find(L"%<\\Ac") != text.npos) {
    content.type = TableContent::kField;
    content.field = FieldText::fromNumbers(text, table.database());
  } else {
    const CellFormat look = table.format(row, column);
    content.value = OdValue(text);
    content.value.setFormat(look.format);
    if (!content.value.convertTo(look.dataType, look.unitType)) return false;
  }
  if (index < int(contents.size())) {
    contents[size_t(index)] = std::move(content);
  } else {
    contents.push_back(std::move(content));
  }
  std::erase_if(contents,
                [](const TableContent& one) { return one.type == TableContent::kValue && one.value.isEmpty(); });
  return table.setContents(row, column, std::move(contents)) == eOk;
}

}  // namespace

bool cellUnder(const OdGePoint3d& point, PickedCell& cell) {
  return tableCellAt(curDatabase()->currentSpaceId(), point, cell.table, cell.row, cell.column);
}

int firstNonBlockContent(const OdDbTable& table, int row, int column) {
  const auto& all = table.contents(row, column);
  return int(std::find_if(all.begin(), all.end(), [](auto& one) { return one.type != TableContent::kBlock; }) -
             all.begin());
}

HostStatus editCellText(OdDbObjectId id, int row, int column, const CellTextEdit& how) {
  if (refuseLocked(id)) return RTCAN;
  OdString text = how.startsWith;
  int index = how.content;
  {
    auto table = open<OdDbTable>(id);
    if (!table || row < 0 || column < 0 || row >= table->numRows() || column >= table->numColumns()) return RTERROR;
    if (!table->isContentEditable(row, column)) {
      kvutPrintf(isLocked);
      return RTCAN;
    }
    const auto& all = table->contents(row, column);
    const bool isThere = index >= 0 && index < int(all.size()) && all[size_t(index)].type != TableContent::kBlock;
    if (!isThere) index = int(all.size());
    if (isThere && !how.startsEmpty && text.empty()) {
      const TableContent& content = all[size_t(index)];
      text = content.type == TableContent::kField ? textOfFormula(content.field, id) : content.value.editText();
    }
  }
  while (true) {
    if (lmutads::isCalledLispOrArx()) {
      if (kvedGetStringB(true, askText, text, 1023) != RTNORM || text.empty()) return RTCAN;
    } else if (!editTextLines(text)) {
      return RTCAN;
    }
    {
      auto table = open<OdDbTable>(id, OdDb::kForWrite);
      if (!table) return RTERROR;
      if (store(*table, row, column, index, text)) break;
    }
    const Answer answer = askBadValue();
    if (answer == Answer::kCancel) return RTCAN;
    if (answer == Answer::kChangeValue) continue;
    auto table = open<OdDbTable>(id, OdDb::kForWrite);
    table->setDataFormat(row, column, OdValue::kGeneral, OdValue::kUnitless, {});
    store(*table, row, column, index, text);
    break;
  }
  // What is wrong with a formula is known once the table has been worked out.
  auto table = open<OdDbTable>(id);
  const auto& all = table->contents(row, column);
  if (index < int(all.size()) && !all[size_t(index)].problem.empty()) kvutPrintf(L"\n" + all[size_t(index)].problem);
  return RTNORM;
}
