#include "viewport/mview.h"
#include "viewport/maximized.h"

#include "core/variables.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/styles/annotation_scale.h"
#include "database/styles/view_records.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/pick_object.h"
#include "editor/selection.h"
#include "editor/views.h"
#include "entities/polyline2d.h"
#include "entities/viewport.h"
#include "layer/current_layer.h"
#include "viewport/clip_boundary.h"
#include "viewport/sheet_viewports.h"
#include "viewport/viewport_maker.h"

namespace {

constexpr Text isMaximized{20708, L"** 最大化视口时不允许使用该命令 **"};
constexpr Text toModelSpace{20714, L"\n切换到模型空间。"}, toPaperSpace{20715, L"\n切换到图纸空间。"};
constexpr Text askCorner{
    20720,
    L"\n指定视口的角点或 [开(ON)/关(OFF)/布满(F)/着色打印(S)/锁定(L)/对象(O)/多边形(P)/恢复(R)/图层(LA)/2/3/4] "
    L"<布满>: "};
constexpr Text needsSize{20723, L"高度和宽度必须为正。"}, askOtherCorner{20724, L"\n指定对角点: "};
constexpr const wchar_t* options =
    L"ON OFf Hideplot Fit 2 3 4 Restore Object Polygonal Lock Shadeplot LAyer "
    L"_ON OFf Hideplot Fit 2 3 4 Restore Object Polygonal Lock Shadeplot LAyer";
constexpr Text askHide{20758, L"不打印隐藏线 [开(ON)/关(OFF)]: "}, askLock{20725, L"视口视图锁定 [开(ON)/关(OFF)]: "};

constexpr Text askObject{20728, L"\n选择要剪切视口的对象: "}, nothingFound{20713, L"找不到对象。"};
constexpr Text clipsAnother{20726, L"对象是剪裁的视口。"}, invalidClip{20727, L"视口剪裁对象无效。"};
constexpr Text mustBeClosed{20729, L"剪裁对象必须被关闭。"}, needsVertices{20730, L"剪裁多段线必须至少有 3 个顶点。"};

constexpr double smallest = 1e-10;

OdDbObjectId shownViewport() {
  if (const OdDbObjectId last = lastActiveViewport()) return last;
  const auto layout = open<OdDbLayout>(curDatabase()->currentLayoutId());
  const OdDbObjectIdArray viewports = layout ? layout->getViewportArray() : OdDbObjectIdArray();
  return viewports.length() > 1 ? viewports.last() : OdDbObjectId();
}

// RTREJ after a message.
HostStatus areaOf(OdDbObjectId outline, SheetArea& area) {
  const auto entity = open<OdDbEntity>(outline);
  OdGeExtents3d box;
  if (!entity || entity->getGeomExtents(box) != eOk) return RTREJ;
  area = {box.maxPoint.x - box.minPoint.x, box.maxPoint.y - box.minPoint.y, box.center()};
  return RTNORM;
}

const Text* faultOf(OdDbObjectId id) {
  const auto entity = open<OdDbEntity>(id);
  switch (classifyClipObject(entity.get())) {
    case ClipObject::kUsable: {
      SheetArea area;
      const bool hasSize = areaOf(id, area) == RTNORM && area.width >= smallest && area.height >= smallest;
      return findViewportByClipEntity(id) ? &clipsAnother : hasSize ? nullptr : &needsSize;
    }
    case ClipObject::kOpen:
      return &mustBeClosed;
    case ClipObject::kTooFewVertices:
      return &needsVertices;
    default:
      return &invalidClip;
  }
}

}  // namespace

int CKvMviewCmd::execute() {
  if (maximizedViewport()) {
    kvutPrintf(L"%s", OdString(isMaximized));
    return RTREJ;
  }
  const OnTheSheet onTheSheet(toPaperSpace, toModelSpace);
  const HostStatus status = ask();
  if (status != RTCAN) kvedPostRegen(kRegenEverything);
  return status;
}

HostStatus CKvMviewCmd::ask() {
  for (;;) {
    OdGePoint3d corner, other;
    kvedInitGet(kNoLimits, options);
    const HostStatus status = kvedGetPoint(nullptr, askCorner, corner);
    if (status == RTNONE) return mviewFit();
    if (status == RTNORM) {
      kvedInitGet(kNoLimits | kNoEnter);
      const HostStatus second = kvedGetCorner(corner, askOtherCorner, other);
      return second == RTNORM ? createByCorners(corner, other) : second;
    }
    if (status != RTKWORD) return status;
    OdString option;
    kvedGetInput(option);
    const HostStatus done = runOption(option);
    if (!equalNoCase(option, L"LAyer") || done != RTREJ) return done;
  }
}

HostStatus CKvMviewCmd::runOption(const OdString& option) {
  const auto is = [&](const wchar_t* word) { return equalNoCase(option, word); };
  if (is(L"ON")) return applyToSelectedViewports([](OdDbViewport& viewport) { viewport.setOn(); });
  if (is(L"OFf")) return applyToSelectedViewports([](OdDbViewport& viewport) { viewport.setOff(); });
  if (is(L"Hideplot")) {
    return onOrOff(askHide, [](OdDbViewport& viewport, bool on) {
      if (on) viewport.removeHiddenLines();
      viewport.setShadePlot(on ? OdDb::kShadeHidden : OdDb::kShadeWireframe);
    });
  }
  if (is(L"Fit")) return mviewFit();
  if (is(L"2") || is(L"3") || is(L"4")) return mviewCreateMultiple(option[0] - L'0');
  if (is(L"Restore")) return mviewRestoreConfig();
  if (is(L"Object")) return mviewFromObject();
  if (is(L"Polygonal")) return mviewPolygonal();
  if (is(L"Lock"))
    return onOrOff(askLock,
                   [](OdDbViewport& viewport, bool on) { on ? viewport.setLocked() : viewport.setUnlocked(); });
  if (is(L"Shadeplot")) {
    const HostStatus status = mviewShadeplot();
    return status == RTKWORD ? mviewShadeplotRenderPreset() : status;
  }
  return is(L"LAyer") ? mviewResetLayerOverrides() : RTKWORD;
}

// New viewports ------------------------------------------------------------------------------------------------------

SheetArea areaBetween(const OdGePoint3d& corner, const OdGePoint3d& other) {
  SheetArea area;
  CKvUtility::cornersToSize(kvdbUcs2Wcs(corner), kvdbUcs2Wcs(other), area.width, area.height, area.center);
  area.center.z = 0;
  return area;
}

HostStatus CKvMviewCmd::create(const SheetArea& area, OdDbObjectId outline, const OdDbViewportTableRecord* view) {
  if (area.width < smallest || area.height < smallest) {
    kvutPrintf(L"%s", OdString(needsSize));
    noteRefusal();
    return RTERROR;
  }
  const UnlockedCurrentLayer unlocked;
  const OdDbObjectId shown = view ? OdDbObjectId() : shownViewport();
  const auto tile = open<OdDbViewportTableRecord>(view || shown ? OdDbObjectId() : kvedActiveViewportId());
  const OdDbObjectId id =
      CKvUtility(shown).createViewport(area.center, area.width, area.height, view ? view : tile.get());
  auto viewport = open<OdDbViewport>(id, OdDb::kForWrite);
  if (!viewport) return RTERROR;
  viewport->setAnnotationScale(modelScale(*curDatabase()).get());
  if (!outline) return RTNORM;
  viewport->setNonRectClipEntityId(outline);
  viewport->setNonRectClipOn();
  return RTNORM;
}

HostStatus CKvMviewCmd::createByCorners(const OdGePoint3d& corner, const OdGePoint3d& other) {
  return create(areaBetween(corner, other));
}

HostStatus CKvMviewCmd::mviewFromObject() {
  SelectionPrompts prompts;
  prompts.add = askObject;
  const auto isOutline = [](const SelectionSet& set) {
    const Text* fault = faultOf(set[0].id);
    return !fault || (kvutPrintf(L"\n%s", OdString(*fault)), false);
  };
  SelectionSet set;
  const Picked picked = pickSet({L":S:L:$:R-B-P-F-A-W-CP", prompts, nothingFound}, isOutline, set);
  if (picked != Picked::kObject) return statusOf(picked);
  const OdDbObjectId outline = set[0].id;
  if (open<OdDb2dPolyline>(outline)) convertToLightweight(outline);
  warnOfNoArea(outline);
  SheetArea area;
  return areaOf(outline, area) == RTNORM ? create(area, outline) : RTERROR;
}

HostStatus CKvMviewCmd::mviewPolygonal() {
  const UnlockedCurrentLayer unlocked;
  CKvVpClipPlineJig jig;
  const HostStatus status = jig.run();
  SheetArea area;
  if (status != RTNORM) return status;
  if (areaOf(jig.polylineId(), area) == RTNORM && area.width >= smallest && area.height >= smallest) {
    warnOfNoArea(jig.polylineId());
    return create(area, jig.polylineId());
  }
  if (auto outline = open<OdDbEntity>(jig.polylineId(), OdDb::kForWrite)) outline->erase();
  return create({});  // says why
}

ANNOUNCE_COMMAND(CKvMviewCmd);
