/*
 * Opens the classic array dialog on five lines, two of them on a locked layer, and checks what it
 * says about them. The dialog is modal, so its answers are queued before it opens.
 */
#include "array/classic_dialog.h"

#include "../editor/command_line.h"
#include "app/command.h"
#include "database/named_tables.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "entities/line.h"
#include "windows/dialog_script.h"

using ArrayDialog = CommandLine;

// The dialog needs a command to belong to; what that command does is of no matter here.
struct AnyCommand final : RxCommand {
  int execute() override { return RTNORM; }
};

TEST_F(ArrayDialog, LeavesOutWhatIsLocked) {
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"Walls");
  layer->setIsLocked(true);
  curDatabase()->getLayerTable(OdDb::kForWrite)->add(std::move(layer));
  RxSelectSet selection;
  for (int i = 0; i < 5; ++i) {
    auto line = std::make_unique<OdDbLine>(OdGePoint3d(0, i, 0), OdGePoint3d(1, i, 0));
    selection.add(lmutads::postToDb(std::move(line), i % 2 ? L"Walls" : L"0"));
  }
  AnyCommand command;
  queueWindowLines({L"ok", L"show 314", L"enter Rows 1", L"enter Columns 2", L"ok"});
  EXPECT_EQ(CArray_Dlg(command, selection).DoModal(), IDOK);
  EXPECT_TRUE(wasShown(L"2 objects (in a selection set of 5 objects)")) << utf8(shown);
  EXPECT_TRUE(wasShown(L"Objects selected: 3")) << utf8(shown);
}
