// DATALINK: the links from tables of the drawing to workbooks.
#include "app/command.h"
#include "core/translation.h"
#include "datalink/link_manager.h"
#include "datalink/update_links.h"

namespace {

constexpr Text title{56750, L"Data Link Manager"};

class CKvDataLinkCmd final : public RxCommand {
  int execute() override {
    askForWorkbooks();
    std::vector<DataLinkRecord> records = loadDataLinkRecords();
    CKvTableDataLinkManagerDlg dialog(records);
    dialog.setManageMode();
    dialog.setTitle(title);
    if (dialog.DoModal() == IDOK && dialog.isModified()) updateAllDataLinksQuietly();
    return RTNORM;
  }
};
ANNOUNCE_COMMAND(CKvDataLinkCmd);

}  // namespace
