// Work on cells that palettes and menus ask for while no command runs: kept until the command that does it has started,
// which then asks nothing.
#pragma once
#include <optional>

#include "tables/table.h"

struct CellRequest {
  enum Kind { kInsertBlock, kEditText, kMatch, kFormula };
  OdDbObjectId table;
  CellRange range{};
  int content = -1;                                 // -1: a new one
  bool startsEmpty = false, startsFormula = false;  // of a text
  OdString function{};                              // of a formula: "Sum", "Average", "Count", "Cel", "Formula"
  std::vector<std::vector<OdString>> texts{};       // copied: rows of them, from this cell on
};

void requestCell(CellRequest::Kind kind,
                 const CellRequest& request);                        // starts the command; one that waits is cancelled
std::optional<CellRequest> takeCellRequest(CellRequest::Kind kind);  // of the command that runs now
