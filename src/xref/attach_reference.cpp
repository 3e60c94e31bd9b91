#include "xref/attach_reference.h"

#include "app/command_services.h"
#include "block/insertion.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/transactions.h"
#include "editor/document.h"
#include "editor/output.h"
#include "prompts/prompts.h"
#include "services/references.h"
#include "windows/message_box.h"
#include "windows/resources.h"

static constexpr Text isThisDrawing{20472, L"\n错误: 可能循环参照到当前图形。 *无效*"};
static constexpr Text isOrdinaryBlock{20473, L"\n** 错误: “%s”已经是当前图形的标准块。 *无效*"};
static constexpr Text isOverlaid{20480, L"\n外部参照“%s”已覆盖。\n请使用“外部参照重载”来更新其定义。"};
static constexpr Text isAttached{20465, L"\n外部参照“%s”已定义。\n使用现有定义。"};
static constexpr Text leadsBack{20471, L"已检测到循环参照。\n\n是否继续？"}, wrongName{20474, L"\n块名错误!\n"};

static OdString plainName(const OdString& path) { return withoutExtension(fileName(path)); }

static bool showsFileNamed(const OdDbDatabase& drawing, const OdString& name) {
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    if (block->isFromExternalReference() && equalNoCase(plainName(block->pathName()), name)) return true;
  }
  return false;
}

HostStatus attachAndPlaceReference(const OdString& path, const OdString& name, bool overlay) {
  OdDbDatabase& drawing = *curDatabase();
  const OdString ownName = plainName(drawing.getFilename());
  if (!ownName.empty() && equalNoCase(ownName, name)) return kvutPrintf(isThisDrawing), RTNORM;

  OdDbObjectId id = drawing.getBlockTable()->getAt(name);
  bool isLoaded = false;
  if (const auto block = open<OdDbBlockTableRecord>(id)) {
    if (!block->isFromExternalReference()) return kvutPrintf(isOrdinaryBlock, name), RTNORM;
    isLoaded = block->xrefDatabase();
    if (isLoaded) kvutPrintf(block->isFromOverlayReference() ? isOverlaid : isAttached, name);
  }

  Transaction transaction(&drawing);
  if (!isLoaded) {
    const OdResult result =
        overlay ? kvdbOverlayXref(&drawing, path, name, id) : kvdbAttachXref(&drawing, path, name, id);
    if (result) return kvutPrintf(wrongName), RTCAN;
    const OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase();
    if (!ownName.empty() && file && showsFileNamed(*file, ownName) &&
        KvUiMessageBox(L"", leadsBack, MB_YESNO | MB_ICONSTOP) != IDYES) {
      return RTNORM;
    }
  }
  CKvInsertBlockRefJig insertion;
  if (insertion.dragInsert(id) != RTNORM) return RTCAN;
  transaction.end();
  return RTNORM;
}
