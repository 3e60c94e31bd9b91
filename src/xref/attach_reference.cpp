#include "xref/attach_reference.h"

#include "block/insertion.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/transactions.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/output.h"
#include "prompts/prompts.h"
#include "services/references.h"
#include "windows/message_box.h"

namespace {

constexpr Text isThisDrawing{20472, L"\n错误: 可能循环参照到当前图形。 *无效*"};
constexpr Text isOrdinaryBlock{20473, L"\n** 错误: “%s”已经是当前图形的标准块。 *无效*"};
constexpr Text isOverlaid{20480, L"\n外部参照“%s”已覆盖。\n请使用“外部参照重载”来更新其定义。"};
constexpr Text isAttached{20465, L"\n外部参照“%s”已定义。\n使用现有定义。"};
constexpr Text leadsBack{20471, L"已检测到循环参照。\n\n是否继续？"}, wrongName{20474, L"\n块名错误!\n"};
constexpr Text cantOpen{20492, L"无法打开此文件。"};
constexpr Text needsSaving{20469, L"在使用相对路径附着外部参照之前，必须先保存当前图形。将为外部参照指定完整路径。"};
constexpr Text noRelativePath{20470, L"不能指定相对路径"};

const InsertionQuestions attachQuestions{
    .point{20435, L"\n指定插入点或 [比例(S)/X/Y/Z/旋转(R)/预览比例(PS)/PX/PY/PZ/预览旋转(PR)]: "},
    .pointOptions{35101,
                  L"Scale PScale Xscale PXscale Yscale PYscale Zscale PZscale Rotate PRotate Geographic _Scale PScale "
                  L"Xscale PXscale Yscale PYscale Zscale PZscale Rotate PRotate Geographic"},
    .order{1, 2, 3, 4, 5, 6, 7, 8, CKvInsertBlockRefJig::kRotate, CKvInsertBlockRefJig::kPreviewRotate,
           CKvInsertBlockRefJig::kGeographic},
    .scales{{20439, L"指定 XYZ 轴的比例因子: "},
            {20438, L"指定预览 XYZ 轴的比例因子: "},
            {20441, L"指定 X 比例因子: "},
            {20440, L"指定预览 X 比例因子: "},
            {20443, L"指定 Y 比例因子: "},
            {20442, L"指定预览 Y 比例因子: "},
            {20445, L"指定 Z 比例因子: "},
            {20444, L"指定预览 Z 比例因子: "}},
    .rotation{20437, L" 指定旋转角度: "},
    .previewRotation{20436, L"\n指定预览旋转角度: "},
    .noGeographicData{20446, L"完整的地理位置数据既不位于当前图形中，也不位于外部参照图形中"},
    .hasDefaults = false,
    .zKeepsItsSign = true,
    .x{20447, L"输入 X 比例因子，指定对角点或 [角点(C)/XYZ(XYZ)] <1>: "},
    .xOfThree{20448, L"指定 X 比例因子或 [角点(C)] <1>: "},
    .y{20449, L"输入 Y 比例因子 <使用 X 比例因子>: "},
    .z{20450, L"输入 Z 比例因子 <使用 X 比例因子>: "},
    .corner{20451, L"指定对角点: "},
    .finalRotation{20457, L" 指定旋转角度 <%s>: "},
    .needsXOrCorner{20452, L"\nX或二维角点。\n"},
    .needsXOrOption{20453, L"\nX二维角点或选项关键字。\n"},
    .isZero{20454, L"\n值必须为 非零。\n"},
    .isTooSmall{20455, L"\n比例因子必须大于 1e-10。\n"}};

class CKvXAttachJig final : public CKvInsertBlockRefJig {
  const InsertionQuestions& questions() const override { return attachQuestions; }
  bool takeCorner(const OdString& typed) override;
};

// "2,3" are factors themselves; a dragged box counts in the units of this drawing.
bool CKvXAttachJig::takeCorner(const OdString& typed) {
  OdGePoint3d factors;
  int kind = 0;
  if (!typed.empty() && lmutads::ParsePointFromString(typed, factors, kind) == RTNORM && kind == lmutads::kFullPoint) {
    if (std::ranges::count(typed, L',') != 1) return false;
    scale_ = {factors.x, factors.y, factors.x};
    return true;
  }
  const OdGeVector3d way = kvdbWcs2Ucs(corner_) - kvdbWcs2Ucs(point_);
  scale_ = {way.x / unitScale_.sx, way.y / unitScale_.sy, way.x / unitScale_.sz};
  return true;
}

OdString plainName(const OdString& path) { return withoutExtension(fileName(path)); }

bool showsFileNamed(const OdDbDatabase& drawing, const OdString& name) {
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    if (block->isFromExternalReference() && equalNoCase(plainName(block->pathName()), name)) return true;
  }
  return false;
}

void tellFailure(OdResult result) {
  if (result == eSelfReference) return kvutPrintf(isThisDrawing);
  const bool isWrongName = result == eInvalidInput || result == eDuplicateKey;
  kvutPrintf(isWrongName ? OdString(wrongName) : L"\n" + OdString(cantOpen) + L"\n");
}

}  // namespace

HostStatus attachReferenceRequest(const XAttachRequest& request) {
  OdDbDatabase& drawing = *curDatabase();
  const OdString& name = request.name;
  const OdString ownName = plainName(drawing.getFilename());
  if (!ownName.empty() && equalNoCase(ownName, name)) return kvutPrintf(isThisDrawing), RTNORM;

  OdDbObjectId id = drawing.getBlockTable()->getAt(name);
  const bool isNew = !id;
  bool isLoaded = false;
  if (const auto block = open<OdDbBlockTableRecord>(id)) {
    if (!block->isFromExternalReference()) return kvutPrintf(isOrdinaryBlock, name), RTNORM;
    isLoaded = block->xrefDatabase();
    if (isLoaded) kvutPrintf(block->isFromOverlayReference() ? isOverlaid : isAttached, name);
  }

  Transaction transaction(&drawing);
  if (!isLoaded) {
    const OdResult result = request.overlay ? kvdbOverlayXref(&drawing, request.path, name, id)
                                            : kvdbAttachXref(&drawing, request.path, name, id);
    if (result) return tellFailure(result), RTCAN;
    const OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase();
    if (!ownName.empty() && file && showsFileNamed(*file, ownName) &&
        KvUiMessageBox(L"", leadsBack, MB_YESNO | MB_ICONSTOP) != IDYES) {
      return RTNORM;
    }
  }
  if (isNew && request.pathType != kWholePath) {
    const OdString stored = storedReferencePath(request.path, request.pathType);
    if (!stored.empty()) open<OdDbBlockTableRecord>(id, OdDb::kForWrite)->setPathName(stored);
  }
  CKvXAttachJig insertion;
  insertion.suppressUnitsMessage();
  if (request.pointGiven) insertion.setInsertionPoint(kvdbUcs2Wcs(request.point));
  if (request.scaleGiven) insertion.setScale(request.scale);
  if (request.rotationGiven) insertion.setRotation(request.rotation);
  if (insertion.dragInsert(id) != RTNORM) return RTCAN;
  transaction.end();
  return RTNORM;
}

OdString storedReferencePath(const OdString& path, int pathType) {
  const OdString stored = pathInForm(path, pathType);
  if (stored.empty() && pathType == kFromDrawing) {
    KvUiMessageBox(L"", isDrawingNamed() ? noRelativePath : needsSaving, MB_ICONEXCLAMATION);
  }
  return stored;
}

std::vector<ReferenceBlock> listExternalReferenceBlocks(const OdDbDatabase* drawing) {
  std::vector<ReferenceBlock> found;
  if (!drawing) drawing = curDatabase();
  for (OdDbObjectId id : drawing->getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    if (!block->isFromExternalReference() || block->isUnloaded()) continue;
    if (block->xrefStatus() != OdDb::kXrfFileNotFound) found.push_back({id, block->getName(), block->pathName()});
  }
  return found;
}
