// XREF and EXTERNALREFERENCES show the palette; the host has it tell of references whose files are missing.
#include "app/command.h"
#include "controls/message_dialog.h"
#include "core/profile.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "services/module_interfaces.h"
#include "services/references.h"
#include "windows/choice_box.h"
#include "windows/resources.h"
#include "xref/references_palette.h"

namespace {

constexpr Text notWhileEditing{49044, L"** 参照编辑期间不允许使用 %s 命令 **\n"};
constexpr Text title{51999, L"参照 - 未融入的参照文"};
constexpr Text question{52000, L"无法定位或读取一个或多个参照文件。\n希望执行什么操作？"};
constexpr Text howMany{52001, L"缺少参照文件数: %d"}, showPalette{52002, L"更新参照文件的位置"};
constexpr Text showPaletteNote{52003, L"显示“外部参照”选项板，以便您可以更新未融入参照的位置。"};
constexpr Text ignore{52004, L"忽略未融入的参照并继续"}, ignoreAlways{52005, L"始终忽略未融入的参照并继续"};
constexpr const wchar_t* ignoreKey = L"IsAlwaysIgnoreUpdateXref";

void showExternalReferencesPalette() {
  if (lmutads::isRefEditting()) return kvutPrintf(notWhileEditing, L"XREF");
  if (auto* palette = CKvXRefControlPanel::instancePtr()) palette->ShowPane(true, true);
}

class CKvXRefCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"XRefCmd"; }
  int execute() override {
    const bool wantsDialog = kvedInitDialog(false);
    if (lmutads::isCalledLispOrArx() && !wantsDialog) return runCommandObject("CKvSubXRefCmd") ? RTNORM : RTERROR;
    return showExternalReferencesPalette(), RTNORM;
  }
};

class CKvExternalReferencesCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"ExternalReferencesCmd"; }
  int execute() override { return showExternalReferencesPalette(), RTNORM; }
};

class CKvExternalReferencesCloseCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"ExternalReferencesCloseCmd"; }
  int execute() override {
    if (auto* palette = CKvXRefControlPanel::instancePtr()) palette->hide();
    return RTNORM;
  }
};

OdDbObjectIdArray unresolvedReferences(OdDbDatabase& drawing) {
  OdDbObjectIdArray missing;
  const std::unique_ptr<XrefTreeNode> tree = referenceTree(drawing);
  for (const XrefTreeNode* node : allReferences(tree.get())) {
    const bool isOfDrawing = node->kind == kDrawing || !node->isNested;
    if (isOfDrawing && node->kind != kHostDrawing && (node->status == kNotFound || node->status == kNeedsRepair)) {
      missing.push_back(node->objectId);
    }
  }
  return missing;
}

// False: the palette isn't wanted.
bool askWhatToDo(int count) {
  CKvSelectMessageboxDlg box;
  box.SetWindowWidth(500), box.SetIconResId(1);
  box.SetTitleText(title), box.SetWarnningText(question), box.SetWarnningDescription(formatText(howMany, count));
  box.AddSelectedItem(showPalette, showPaletteNote), box.AddSelectedItem(ignore);
  box.SetCheckButtonText(ignoreAlways);
  if (box.DoModal() != IDOK) return false;
  currentProfile().setInteger(ignoreKey, box.IsCheck());
  return box.SelectResult() == 0;
}

class CKvXrefSerivceImpl final : public CLmXrefSerivce {
  bool checkUnresolvedReferences(OdDbDatabase* drawing, bool quiet) override {
    const OdDbObjectIdArray missing = unresolvedReferences(*drawing);
    if (missing.isEmpty() || currentProfile().integer(ignoreKey)) return true;
    if (!quiet && !askWhatToDo(missing.length())) return true;
    showExternalReferencesPalette();
    if (auto* palette = CKvXRefControlPanel::instancePtr()) palette->selectReference(missing.first());
    return true;
  }
  bool reloadReferences(const OdDbObjectIdArray& blocks) override {
    const bool isDone = !kvdbReloadXrefs(nullptr, blocks);
    kvedPostRegen(kRegenEverything);
    return isDone;
  }
};

ANNOUNCE_COMMAND(CKvXRefCmd);
ANNOUNCE_COMMAND(CKvExternalReferencesCmd);
ANNOUNCE_COMMAND(CKvExternalReferencesCloseCmd);
ANNOUNCE_CLASS(CKvXrefSerivceImpl, CLmUnknown);

}  // namespace
