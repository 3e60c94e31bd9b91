// DATALINK: manages the links from tables to workbooks.
#include "app/command.h"
#include "core/translation.h"
#include "datalink/link_manager.h"

namespace {

constexpr Text title{56750, L"Data Link Manager"};

class CKvDataLinkCmd final : public RxCommand {
  int execute() override {
    askForWorkbooks();
    std::vector<DataLinkRecord> records = loadDataLinkRecords();
    CKvTableDataLinkManagerDlg dialog(records);
    dialog.setManageMode();
    dialog.setTitle(title);
    dialog.DoModal();
    return RTNORM;
  }
};
REGISTER_COMMAND(CKvDataLinkCmd);

}  // namespace
