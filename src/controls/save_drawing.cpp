#include "controls/save_drawing.h"

#include "core/path.h"
#include "core/variables.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "windows/file_dialog.h"

// Shows the dialog itself, since SAVEAS asks at the command line when it is run by another command.
bool letUserNameDrawing() {
  const OdString name = textVariable(L"DWGNAME");
  CKvUiNavDialog dialog(CNavFilterArray{{L"DWG", L"*.dwg"}, {L"DXF", L"*.dxf"}});
  dialog.SetDialogCaption(L"Save Drawing As");
  dialog.SetCreatingFile(true);
  dialog.SetInitialFileName(withExtension(fileName(name), L".dwg"));
  return dialog.DoModal() == IDOK && dialog.GetCount() == 1 && kvedCommand(L"_.SAVEAS", dialog.GetData(0)) == RTNORM;
}
