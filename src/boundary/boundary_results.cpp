#include "boundary/boundary_results.h"

#include "controls/message_dialog.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text polylinesMade{21688, L"\nBOUNDARY 已创建 %d 个多段线"};
constexpr Text loopsExtracted{43120, L"\n已提取 %d 个环。\n已创建 %d 个面域。"};

constexpr Text invalidBoundary{21577, L"图案填充 - 边界无效"};
constexpr Text noneDetermined{21578, L"无法确定有效的图案填充边界。"};
constexpr Text whatHelps{
    21579,
    L"进行缩小并确保拾取点周围的区域完全被几何对象所包围。您还可以增大“图案填充”对话框中的“允许的间隙”设置，"
    L"或取消“图案填充”命令并修改边界内的对象以闭合间隙。"};
constexpr Text closeCaption{21582, L"关闭(&C)"};
constexpr Text definitionError{21581, L"边界定义错误"};
constexpr Text pointOnObject{43115, L"点直接在对象上。"};
constexpr Text pointOutside{21580, L"点在边界外。"};
constexpr Text isDuplicate{27451, L"\n和已有边界重复"};
constexpr Text noBoundary{21710, L"未找到有效的图案填充边界。"};

}  // namespace

void createPickedBoundaries(CKvHatchLoopBuilder& builder, bool asPolylines) {
  const bool lightweight = shortVariable(L"PLINETYPE", 1);
  const int count =
      builder.createBoundaryObjects(ucsNormalVector(), getUcsPlaneElevation(), asPolylines, lightweight, false)
          .length();
  if (!asPolylines) return kvedPromptF(loopsExtracted, count, count);
  if (count) kvedPromptF(polylinesMade, count);
}

void showBoundaryError(HatchPick reason) {
  const auto box = [](const Text& text) { KvUiMessageBox(definitionError, OdString(text).trim().c_str(), MB_OK); };
  switch (reason) {
    case HatchPick::kOnObject:
      return box(pointOnObject);
    case HatchPick::kNothingNew:
      return box(isDuplicate);
    case HatchPick::kOutsideNearest:
      return box(pointOutside);
    case HatchPick::kEmptyScreen:
    case HatchPick::kFailed:
    case HatchPick::kOutside: {
      CKvMessageDlg message;
      message.setTitle(invalidBoundary);
      message.setShowIcon(false);
      message.addParagraph(noneDetermined, true), message.addParagraph(whatHelps, true);
      message.setShowOkButton(false), message.setCancelCaption(closeCaption);
      message.DoModal();
      return;
    }
    default:;
  }
}

void showNoBoundary() { KvUiMessageBox(definitionError, noBoundary, MB_ICONSTOP); }
