#include "block/block_dialog.h"

#include "annotation/annotative.h"
#include "annotation/hyperlink.h"
#include "app/profile_value.h"
#include "block/block_names.h"
#include "block/new_definition.h"
#include "block/unit_names.h"
#include "controls/message_dialog.h"
#include "core/units.h"
#include "database/block_record.h"
#include "editor/command_stack.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "entities/previews.h"
#include "select/quick_select.h"
#include "windows/resources.h"

namespace {

constexpr Text askBase{26027, L"指定插入基点: "};
constexpr Text selectedCount{26087, L"已选定 %d 个对象"}, noneSelected{26028, L"未选定对象"};
constexpr Text closeText{26025, L"关闭(&C)"};
constexpr Text lengthTitle{26040, L"块 - 文字长度"}, nameIsEmpty{26041, L"名称 必须至少有一个字符长。"};
constexpr Text nameIsLong{26042, L"名称 不能长于 255 个字符"};
constexpr Text charactersTitle{26043, L"块 - 不支持的字符"}, badCharacters{26044, L"  名称 包含不支持的字符。"};
constexpr Text badCharactersAre{26045, L"不支持以下字符:"};
constexpr Text badCoordinates[] = {
    {26047, L"输入的 X 坐标无效。"}, {26050, L"输入的 Y 坐标无效。"}, {26051, L"输入的 Z 坐标无效。"}};
constexpr Text coordinateTitle{26046, L"块 - 无效坐标值"}, needsNumber{26048, L"必须输入一个数值。"};
constexpr Text continueText{26049, L"继续(&C)"};
constexpr Text referenceTitle{26055, L"块 - 外部参照"};
constexpr Text isReference{26056, L"该块名已被外部参照使用。\n请指定另一块名。"}, okText{26057, L"确定"};
constexpr Text noObjectsTitle{26058, L"块 - 未选定任何对象"};
constexpr Text noObjects{26059, L"尚未为块选定任何对象。希望执行什么操作?"};
constexpr Text selectText{26060, L"选择对象"}, goOnText{26061, L"继续"};
constexpr Text redefineTitle{26031, L"块 - 重新定义块"}, isDefined{26029, L"\"%s\"已定义为块。希望执行什么操作?"};
constexpr Text referenceCount{26030, L"图形中“%s”块参照的数量：%d\n是：重新定义块，否：不重新定义块"};
constexpr Text yesText{26032, L"是"}, noText{26033, L"否"};
constexpr Text changedTitle{26036, L"块 - 重定义块"}, isChanged{26037, L"块定义已更改，是否要重新定义此块?"};
constexpr Text redefineText{26038, L"重定义"}, dontText{26039, L"否(&N)"};
constexpr Text circularTitle{26053, L"块 - 循环块参照"}, isCircular{26052, L"块 %s 参照自身。"};
constexpr Text cantHoldItself{26054, L"块不能包含具有相同名称的块插入。"};
constexpr Text unchangedTitle{26063, L"块 - 未修改"}, isUnchanged{26062, L"现有的块 %s未经修改。"};
constexpr Text changeFirst{26064, L"若要继续，请修改现有块、指定其他块名或点击“关闭”。"};

enum Control {
  kName = 32802,
  kBaseOnScreen = 1536,
  kPickBase = 1009,
  kX = 1004,
  kY = 1006,
  kZ = 1008,
  kObjectsOnScreen = 1537,
  kSelectObjects = 1014,
  kQuickSelect = 1015,
  kRetainObjects = 1011,
  kConvertObjects = 1012,
  kDeleteObjects = 1013,
  kWarning = 1512,
  kCount = 1016,
  kPicture = 1024,
  kAnnotative = 1533,
  kOrientation = 1534,
  kUniform = 1018,
  kExplodable = 1019,
  kUnits = 1027,
  kDescription = 1029,
  kHyperlink = 1030,
  kBlockEditor = 1031,
  kCancel = 250,
};

constexpr wchar_t settingsKey[] = L"block_definition_dialog";
ProfileValue kept(const wchar_t* name, int first = 0) { return {dialogSettings() / settingsKey, name, first}; }

// The profile counts the ways to treat the objects differently.
struct KeptDisposition {
  enum { kConverted = 0, kDeleted = 1, kRetained = 3 };
  const ProfileValue value = kept(L"ObjectsPostprocessing");
  void recall(int& disposition) const {
    const int code = value.get();
    disposition = code == kConverted ? KvUiBlockCmdDialog::kConvert
                  : code == kDeleted ? KvUiBlockCmdDialog::kDelete
                                     : KvUiBlockCmdDialog::kRetain;
  }
  void keep(int disposition) const {
    constexpr int codes[] = {kRetained, kConverted, kDeleted};
    value.set(codes[disposition]);
  }
};

struct Notice {
  OdString title, heading;
  std::vector<OdString> lines{};
  OdString cancel = closeText, ok{};
};

bool tell(const Notice& notice) {  // true: OK was pressed
  CKvMessageDlg message;
  message.setTitle(notice.title);
  message.addParagraph(notice.heading, true);
  for (const OdString& line : notice.lines) message.addParagraph(line);
  message.setShowIcon(false);
  message.setShowOkButton(!notice.ok.empty());
  if (!notice.ok.empty()) message.setOkCaption(notice.ok);
  message.setCancelCaption(notice.cancel);
  return message.DoModal() == IDOK;
}

}  // namespace

KvUiBlockCmdDialog::KvUiBlockCmdDialog(OdDbObjectIdArray selected)
    : CKvUiCmdDialog(248), objectIds(std::move(selected)) {
  insertUnits = shortVariable(L"INSUNITS");
  field(kBaseOnScreen, basePointOnScreen, kept(L"BasePointOnScreen"));
  field(kX, basePoint.x, distance(), badCoordinates[0]);
  field(kY, basePoint.y, distance(), badCoordinates[1]);
  field(kZ, basePoint.z, distance(), badCoordinates[2]);
  field(kObjectsOnScreen, objectsOnScreen, kept(L"ObjectsOnScreen"));
  field({kRetainObjects, kConvertObjects, kDeleteObjects}, disposition, KeptDisposition());
  field(kAnnotative, annotative);
  field(kOrientation, matchesOrientation);
  field(kUniform, scalesUniformly, kept(L"ScaleUniform"));
  field(kExplodable, explodable, kept(L"Explode", 1));
  field(kUnits, insertUnits);
  field(kDescription, description);
  field(kBlockEditor, opensInBlockEditor, kept(L"OpenInBEdit"));

  on(BN_CLICKED, kPickBase, &KvUiBlockCmdDialog::pickBasePoint);
  on(BN_CLICKED, kSelectObjects, &KvUiBlockCmdDialog::selectObjects);
  on(BN_CLICKED, kQuickSelect, &KvUiBlockCmdDialog::quickSelect);
  on(BN_CLICKED, kHyperlink, &KvUiBlockCmdDialog::editHyperlink);
  on(BN_CLICKED, kCancel, [this] { OnCancel(); });
  on(BN_CLICKED, {kBaseOnScreen, kObjectsOnScreen, kAnnotative, kOrientation, kUniform, kExplodable}, [this](int) {
    changed_ = true;
    enableControls();
  });
  on(CBN_SELCHANGE, kUnits, [this] { changed_ = true; });
  on(EN_CHANGE, kDescription, [this] { changed_ = true; });
  on(EN_CHANGE, {kX, kY, kZ}, [this](int) { changed_ = hasNewBase = true; });
  on(CBN_SELCHANGE, kName, &KvUiBlockCmdDialog::nameChosen);
  on(CBN_KILLFOCUS, kName, &KvUiBlockCmdDialog::nameLeft);
}

BOOL KvUiBlockCmdDialog::OnInitDialog() {
  setRegKey(settingsKey);
  const CComboBox& names = item<CComboBox>(kName);
  for (const OdString& name : collectOrdinaryBlockNames()) names.AddString(name);
  names.LimitText(256);
  fillUnitsList(item<CComboBox>(kUnits));
  CKvUiCmdDialog::OnInitDialog();
  enableControls();
  showObjects();
  changed_ = hasNewBase = false;
  names.SetFocus();
  return FALSE;
}

void KvUiBlockCmdDialog::enableControls() {
  const bool baseHere = !IsDlgButtonChecked(kBaseOnScreen), isAnnotative = IsDlgButtonChecked(kAnnotative);
  EnableItems({kPickBase, kX, kY, kZ}, baseHere);
  EnableItems({kSelectObjects, kQuickSelect}, !IsDlgButtonChecked(kObjectsOnScreen));
  if (isAnnotative) {
    CheckDlgButton(kUniform, 1);  // on paper all axes are alike
  } else {
    CheckDlgButton(kOrientation, 0);
  }
  EnableItems({kOrientation}, isAnnotative);
  EnableItems({kUniform}, !isAnnotative);
  if (!kvedCmdLookup(L"BEDIT")) FoldItems(std::array{int(kBlockEditor)}, true);
  EnableItems({kBlockEditor}, shortVariable(L"BLOCKEDITLOCK") == 0);
}

void KvUiBlockCmdDialog::showObjects() {
  ShowItems({kWarning}, objectIds.isEmpty());
  SetDlgItemText(kCount, objectIds.isEmpty() ? OdString(noneSelected) : formatText(selectedCount, objectIds.length()));
  const CStatic& picture = item<CStatic>(kPicture);
  const CSize size = picture.GetClientRect().Size();
  const HBITMAP preview =
      keepsContents ? previewOf(objectIds.first(), size.cx, size.cy) : previewOf(objectIds, size.cx, size.cy);
  picture.SetBitmap(preview);
  ShowItems({kPicture}, preview != nullptr);
}

// ---- The name

void KvUiBlockCmdDialog::nameChosen() {
  const CComboBox& names = item<CComboBox>(kName);
  const OdDbObjectId block =
      names.GetCurSel() < 0 ? OdDbObjectId() : findBlockRecordId(names.GetLBText(names.GetCurSel()));
  if (block) {
    objectIds = {block}, keepsContents = true;
    takeProperties(block);
    changed_ = false;
  } else if (std::exchange(keepsContents, false)) {
    objectIds.clear();
  }
  showObjects();
}

// A typed name that is in the list counts as chosen there, unless objects wait to become that block.
void KvUiBlockCmdDialog::nameLeft() {
  const CComboBox& names = item<CComboBox>(kName);
  const int listed = names.FindStringExact(-1, names.GetWindowText().trim());
  if (listed == names.GetCurSel()) return;
  if (listed >= 0) {
    names.SetCurSel(listed);
    if (!objectIds.isEmpty() && !keepsContents) return;
  } else {
    const OdString typed = names.GetWindowText();
    names.SetCurSel(-1), names.SetWindowText(typed);
  }
  nameChosen();
}

void KvUiBlockCmdDialog::takeProperties(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);
  annotative = getObjectAnnotative(block.get());
  matchesOrientation = query<OdDbPaperOrientationPE>(block.get())->paperOrientation(block.get());
  scalesUniformly = block->blockScaling() == 1;
  explodable = block->explodable();
  description = block->comments();
  insertUnits = block->blockInsertUnits();
  OdDbHyperlinkCollection links;
  query<OdDbEntityHyperlinkPE>(block.get())->getHyperlinkCollection(block.get(), links, true);
  hyperlink =
      links.isEmpty() ? HyperlinkData() : HyperlinkData{links[0].description, links[0].subLocation, links[0].name};
  for (int id : {kAnnotative, kOrientation, kUniform, kExplodable, kDescription, kUnits}) showField(id);
  enableControls();
}

// ---- What is chosen in the drawing

void KvUiBlockCmdDialog::pickBasePoint() {
  const HostStatus status = pick([this] {
    kvedInitGet(0);
    return kvedGetPoint(nullptr, askBase, basePoint);
  });
  if (status != RTNORM) return;
  for (int id : {kX, kY, kZ}) showField(id);
  changed_ = hasNewBase = true;
}

void KvUiBlockCmdDialog::selectObjects() {
  clearPickfirst();
  RxSelectSet selection = RxSelectSet::editable();
  selection.setSubentity(false);
  pick([&] { return selection.userSelect() == kSelectCancelled ? RTCAN : RTNORM; });
  objectIds = selection.asIdArray();
  keepsContents = false, changed_ = true;
  showObjects();
  if (!objectIds.isEmpty()) GotoDlgCtrl(GetDlgItem(IDOK));  // Enter goes on
}

void KvUiBlockCmdDialog::quickSelect() {
  CKvUiQSelectDialog dialog(this);
  if (dialog.DoModal() != IDOK) return;
  SelectionSet chosen = dialog.result();
  if (dialog.appends() && !keepsContents) chosen.add(SelectionSet(objectIds));
  objectIds = chosen.ids();
  removeLockedLayerObjects(objectIds);
  keepsContents = false, changed_ = true;
  showObjects();
}

void KvUiBlockCmdDialog::editHyperlink() {
  if (hyperlinkBlkDlg({}, hyperlink)) changed_ = true;
}

// ---- OK

bool KvUiBlockCmdDialog::checkName() {
  blockName = GetDlgItemText(kName).trim();
  switch (checkBlockName(blockName)) {
    case BlockNameFault::kNone:
      break;
    case BlockNameFault::kEmpty:
      return tell({lengthTitle, nameIsEmpty}), false;
    case BlockNameFault::kTooLong:
      return tell({lengthTitle, nameIsLong}), false;
    case BlockNameFault::kInvalidCharacters:
      return tell({charactersTitle, badCharacters, {badCharactersAre, L"    \\ < > / ? \" : ; * | , = `"}}), false;
  }
  if (!isExternalReferenceBlockName(blockName)) return true;
  tell({referenceTitle, isReference, {}, okText});
  return false;
}

// A block may be empty if the user says so.
bool KvUiBlockCmdDialog::checkObjects() {
  if (!objectIds.isEmpty() || objectsOnScreen) return true;
  if (tell({noObjectsTitle, noObjects, {}, goOnText, selectText})) return selectObjects(), false;
  if (const OdDbObjectId block = findBlockRecordId(blockName)) objectIds = {block}, keepsContents = true;
  return true;
}

bool KvUiBlockCmdDialog::confirmRedefinition() {
  const int count = countBlockReferences(findBlockRecordId(blockName));
  if (!count) return tell({changedTitle, isChanged, {}, dontText, redefineText});
  return tell({redefineTitle,
               formatText(isDefined, blockName),
               {formatText(referenceCount, blockName, count)},
               noText,
               yesText});
}

void KvUiBlockCmdDialog::OnOK() {
  nameLeft();
  if (!checkName()) return;
  for (int i = 0; const int id : {kX, kY, kZ}) {
    double typed = 0;
    const Text& wrong = badCoordinates[i++];
    if (!GetDlgItem(id)->IsWindowEnabled() || distanceFromText(GetDlgItemText(id), typed)) continue;
    tell({coordinateTitle, wrong, {needsNumber}, continueText});
    return GotoDlgCtrl(GetDlgItem(id));
  }
  objectsOnScreen = IsDlgButtonChecked(kObjectsOnScreen);
  if (!checkObjects()) return;
  const bool exists = isBlockDefined(blockName);
  if (exists) {
    if (!changed_ && keepsContents) {
      tell({unchangedTitle, formatText(isUnchanged, blockName), {changeFirst}});
      return;
    }
    if (!confirmRedefinition()) return;
    if (!keepsContents && blockReferencesItself(blockName, objectIds)) {
      tell({circularTitle, formatText(isCircular, blockName), {cantHoldItself}});
      return;
    }
  }
  redefines = exists;
  CKvUiCmdDialog::OnOK();
}
