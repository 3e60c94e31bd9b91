#include "table/cell_requests.h"

#include "editor/command_stack.h"

namespace {

constexpr const wchar_t* commands[] = {L"^C^C_TINSERT;", L"^C^C_TABLEDIT;", L"^C^C_MATCHCELL;", L"_EDITTABLECELLL;"};
std::optional<CellRequest> requests[std::size(commands)];

}  // namespace

void requestCell(CellRequest::Kind kind, const CellRequest& request) {
  requests[kind] = request;
  kvedMenuMacro(commands[kind]);
}

std::optional<CellRequest> takeCellRequest(CellRequest::Kind kind) { return std::exchange(requests[kind], {}); }
