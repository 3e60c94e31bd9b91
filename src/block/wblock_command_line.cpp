// -WBLOCK: a block, objects or the whole drawing in a file of its own.
#include "app/command.h"
#include "block/written_drawing.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "exchange/save_formats.h"
#include "prompts/prompts.h"
#include "services/folders.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text askFile{26252, L"输入所用输出文件的名称: "}, noFile{26253, L"\n文件名不能为空"};
constexpr Text askReplace{26254, L"\n%s已经存在，是否覆盖？[是(Y)/否(N)] <N>: "};
constexpr Text createFile{26256, L"创建图形文件"};
constexpr Text errorTitle{26263, L"错误 消息"};
constexpr Text isOpen{26262, L"%s 已存在并被另一任务或其他用户打开，\n不能替换。"};
constexpr Text askPrecision{26257, L"\n输入精度的小数位数 (0 到 16) 或 [二进制(B)/预览(P)] <16>: "};
constexpr Keywords precisionOptions{35087, L"Binary Preview _Binary Preview"};
constexpr Text isImprecise{26258, L"\n警告: 指定的 DXF 文件的精度太低，可能导致图形精度丢失。"};
constexpr Text askPreview{26259, L"\n是否保存缩略图预览图像？[是(Y)/否(N)] <是>: "};
constexpr Text badPrecision{26261, L"\n需要 0 和 16 之间的整数, 或选项关键字。"};

class CKvSubWblockCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-WBLOCKCMD"; }
  int execute() override;
  HostStatus askOutputFile();
  HostStatus chooseOutputFile();
  HostStatus askDxfOptions();

  OdString path_;
  WblockSaveOptions options_;
};

int CKvSubWblockCmd::execute() {
  const HostStatus status = askOutputFile();
  if (status != RTNORM) return status;
  const KvApDocument* opened = lmutads::findDwgDoc(path_);
  if (opened && opened != kvDocManagerPtr()->curDocument()) {
    KvUiMessageBox(errorTitle, formatText(isOpen, path_).c_str());
    return RTNORM;
  }
  return promptSourceAndWrite(path_, options_);
}

HostStatus CKvSubWblockCmd::askOutputFile() {
  bool usesDialog = shortVariable(L"FILEDIA") && !lmutads::isCalledLispOrArx();
  while (!usesDialog) {
    OdString typed, message;
    if (kvedGetString(true, askFile, typed) == RTCAN) return RTCAN;
    if (typed.trim().empty()) {
      printfTerminalLsp(noFile);
      continue;
    }
    const OdString last = (dialogSettings() / L"Write_block_dialog").text(L"LastFile");
    const FileNameCheck check = lmutads::KvEdCheckFileName(typed, path_, message, {L".dwg", L".dxf"}, L".dwg",
                                                           last.empty() ? OdString() : folderOf(last));
    if (check == FileNameCheck::kRefused) return kvutPrintf(message), RTREJ;
    usesDialog = check == FileNameCheck::kAskWithDialog;
    if (usesDialog) break;
    options_.version = OdDb::k2010;
    bool replace = true;
    if (fileExists(path_) && askYesNo(formatText(askReplace, typed), false, replace) == RTCAN) return RTCAN;
    if (!replace) return RTCAN;
    break;
  }
  if (usesDialog && chooseOutputFile() != RTNORM) return RTCAN;
  return equalNoCase(fileExtension(path_), L".dxf") ? askDxfOptions() : RTNORM;
}

HostStatus CKvSubWblockCmd::chooseOutputFile() {
  CKvUiNavDialog dialog;
  const int usual = fillDwgSaveFormatFilters(dialog.filters);
  dialog.SetCreatingFile(true), dialog.SetConfirmReplace(true);
  dialog.SetDialogCaption(createFile), dialog.SetForceFilterIndex(usual);
  if (dialog.DoModal() != IDOK || dialog.GetCount() != 1) return RTCAN;
  path_ = dialog.GetData(0);
  options_.version = saveFormats()[size_t(dialog.GetFilterIndex())].version;
  return RTNORM;
}

HostStatus CKvSubWblockCmd::askDxfOptions() {
  enum { kBinary = 1, kPreview };
  for (;;) {
    int decimals = 16;
    kvedInitGet(kAnyText, precisionOptions);
    const HostStatus status = kvedGetInt(askPrecision, decimals);
    if (status == RTCAN) return RTCAN;
    if (status == RTNONE) return RTNORM;
    const int option = status == RTKWORD ? chosenKeyword(precisionOptions) : 0;
    if (option == kBinary) return options_.precision = -1, RTNORM;
    if (option == kPreview) {
      if (askYesNo(askPreview, true, options_.thumbnail) == RTCAN) return RTCAN;
    } else if (status == RTNORM && decimals >= 0 && decimals <= 16) {
      if (decimals < 16) kvutPrintf(isImprecise);
      return options_.precision = decimals, RTNORM;
    } else {
      kvutPrintf(badPrecision);
    }
  }
}

ANNOUNCE_COMMAND(CKvSubWblockCmd);

}  // namespace
