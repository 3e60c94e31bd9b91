// The command TABLETOOLS: operations on table cells.
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/refusal.h"
#include "editor/views.h"
#include "host_commands.h"
#include "services/module_interfaces.h"
#include "tables/table.h"

// The index of each keyword is the code of its operation. The last two keywords combine several operations.
static constexpr wchar_t tools[] =
    L"Borders DataFormat LinkData Properties Match ManageStyles NewStyle UpdateLinks WriteLinks OpenSource DetachLink "
    L"Sum "
    L"Average COunt CEll FOrmula SaveStyle X Extraction INsertblock EditText";

static bool pickCell(const OdString& prompt, const OdGePoint3d* base, OdDbObjectId& table, CellRange& cell) {
  OdGePoint3d point;
  while (true) {
    kvedInitGet(kNoObjectSnap);  // corners of cells are shared with their neighbours
    const HostStatus status = base ? kvedGetCorner(*base, prompt, point) : kvedGetPoint(nullptr, prompt, point);
    if (status == RTNONE && base) return true;
    if (status != RTNORM) return false;
    OdDbObjectId found;
    int row, column;
    const OdGePoint3d place = kvdbUcs2Wcs(point);
    if (tableCellAt(curDatabase()->currentSpaceId(), place, directionToViewer(place), found, row, column) &&
        (!base || found == table)) {
      table = found;
      cell = open<OdDbTable>(found)->mergedRange(row, column);
      return true;
    }
    kvutPrintf(Text{0, L"\nNo cell at this point."});
  }
}

static void useTableTools() {
  auto* service = CLmSystem::instance().find<CLmTableService>(L"CLmTableService");
  if (!service) return void(refuse(Text{0, L"\nTables cannot be edited."}));
  OdDbObjectId table;
  CellRange first, last;
  kvedInitGet(0);
  if (!pickCell(Text{0, L"\nSelect cell: "}, nullptr, table, first)) return;
  last = first;
  OdGePoint3dArray corners;
  open<OdDbTable>(table)->getCellExtents(first.top, first.left, corners);
  const OdGePoint3d corner = kvdbWcs2Ucs(corners[0]);
  kvedInitGet(0);
  if (!pickCell(Text{0, L"\nSelect last cell <this one>: "}, &corner, table, last)) return;
  const CellRange range{std::min(first.top, last.top), std::min(first.left, last.left),
                        std::max(first.bottom, last.bottom), std::max(first.right, last.right)};
  OdString tool;
  kvedInitGet(0, tools);
  if (kvedGetKword(
          Text{0,
               L"\nEnter tool "
               L"[Borders/DataFormat/LinkData/Properties/Match/ManageStyles/NewStyle/UpdateLinks/WriteLinks/"
               L"OpenSource/DetachLink/Sum/Average/COunt/CEll/FOrmula/SaveStyle/Extraction/INsertblock/EditText]: "},
          tool) != RTNORM ||
      tool.empty()) {
    return;
  }
  int code = 0;
  for (size_t at = 0, next; (next = std::min(OdString(tools).find(L' ', at), std::size(tools) - 1)), true;
       at = next + 1, ++code) {
    if (equalNoCase(std::wstring_view(tools).substr(at, next - at), tool)) break;
    if (next + 1 >= std::size(tools)) return;
  }
  constexpr int insertBlock = 19, editText = 20;
  const bool isDone = code == insertBlock ? service->insertBlock(table, range, 0)
                      : code == editText  ? service->editCell(table, range.top, range.left, 0, false, false)
                                          : service->runCellOperation(table, range, code);
  if (!isDone) refuse(Text{0, L"\nThis cannot be done with these cells."});
}

void addTableTools() { addHostCommand(L"TABLETOOLS", useTableTools); }
