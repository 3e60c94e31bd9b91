// Lets palettes and menus start a command for certain cells. The request is stored until the command starts, which then
// processes it without asking for a cell.
#pragma once
#include <optional>

#include "tables/table.h"

struct CellRequest {
  enum Kind { kInsertBlock, kEditText, kMatch, kFormula };
  OdDbObjectId table;
  CellRange range{};
  int content = -1;                                 // content index; -1 adds a new one
  bool startsEmpty = false, startsFormula = false;  // for kEditText
  bool isSelected = false;                          // for kEditText: see CellTextEdit
  OdString function{};                              // for kFormula: "Sum", "Average", "Count", "Cel" or "Formula"
  std::vector<std::vector<OdString>> texts{};       // for kEditText: rows of copied texts to paste
};

void requestCell(CellRequest::Kind kind,
                 const CellRequest& request);  // cancels an active command and starts the one for this request
std::optional<CellRequest> takeCellRequest(CellRequest::Kind kind);  // called by the command; removes the request
