// The extracted data as workbook, values between commas, or columns of text.
#include "core/shown_path.h"
#include "core/text_file.h"
#include "editor/output.h"
#include "extract/wizard.h"
#include "packages/workbook.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text cantWrite{27300, L"写入文件\"%s\"时出错。"}, madeFile{27301, L"\n已成功创建外部文件\""},
    endOfPath{27302, L"\"。\n"};

using Grid = std::vector<std::vector<OdString>>;

bool writeWorkbook(const OdString& path, const Grid& grid) {
  Workbook book;
  book.renameSheet(0, L"Summary");
  for (size_t row = 0; row < grid.size(); ++row) {
    for (size_t column = 0; column < grid[row].size(); ++column) {
      if (!grid[row][column].empty()) book.sheet(0).setPlainText(int(row) + 1, int(column) + 1, grid[row][column]);
    }
  }
  return book.save(path);
}

bool writeColumns(const OdString& path, const Grid& grid) {
  std::vector<size_t> widths(grid[0].size());
  for (const auto& row : grid) {
    for (size_t i = 0; i < widths.size(); ++i) widths[i] = std::max(widths[i], row[i].size());
  }
  OdString text;
  for (const auto& row : grid) {
    for (size_t i = 0; i < widths.size(); ++i) {
      text += row[i];
      text.append(widths[i] - row[i].size() + 1, L' ');
    }
    text += L"\n";
  }
  return writeTextFile(path, text);
}

// As tables are exported: a blank where there is nothing, and a comma behind every value.
bool writeValues(const OdString& path, const Grid& grid) {
  OdString text;
  for (const auto& row : grid) {
    for (const OdString& value : row) text += (value.empty() ? OdString(L" ") : exportedValue(value)) + L",";
    text += L"\n";
  }
  return writeTextFile(path, text, TextEncoding::kUtf8Marked);  // spreadsheet programs look for the mark
}

}  // namespace

void writeOutputFile(const EattextSheetData& data) {
  const OdString& path = data.outputFilePath;
  if (path.empty() || data.dataGrid.empty() || data.dataGrid[0].empty()) return;
  const OdString extension = fileExtension(path).lower();
  const bool done = extension == L".xlsx"  ? writeWorkbook(path, data.dataGrid)
                    : extension == L".csv" ? writeValues(path, data.dataGrid)
                                           : writeColumns(path, data.dataGrid);
  if (done) {
    kvutPrintf(L"%s%s%s", OdString(madeFile), shownPath(path), OdString(endOfPath));
  } else {
    KvUiMessageBox(nullptr, formatText(cantWrite, shownPath(path)).c_str(), MB_ICONSTOP);
  }
}
