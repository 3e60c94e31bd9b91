#include "visualstyle/styles.h"

#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/styles/visual_style.h"
#include "editor/active_viewport.h"
#include "editor/document.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text wireframe2d{28125, L"二维线框"}, hidden3d{28126, L"三维隐藏"}, wireframe3d{28127, L"三维线框"};
constexpr Text realistic{28128, L"真实"}, conceptual{28129, L"概念"};
constexpr Text xRay{51160, L"X 射线"}, wireframe{51161, L"线框"}, sketchy{51162, L"勾画"}, grays{51163, L"灰度"};
constexpr Text withEdges{51164, L"带边缘着色"}, shaded{51165, L"着色"}, hidden{51182, L"隐藏"};
constexpr Text onLockedLayer{28171, L"不能更新视觉样式，因为对象处于锁定图层上。"};

template <class Use>
void forEachViewport(OdDb::OpenMode mode, OdDbObjectId space, Use use) {
  const OdDbDatabase& drawing = *curDatabase();
  if (space == drawing.getModelSpaceId()) {
    for (OdDbObjectId id : drawing.getSymbolTable(drawing.getViewportTableId())->newIterator())
      use(*open<OdDbViewportTableRecord>(id, mode));
    return;
  }
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(space)->viewports())
    if (const auto viewport = open<OdDbViewport>(id, mode, kOpenOnLockedLayer); viewport && !viewport->isSheet())
      use(*viewport);
}

}  // namespace

OdString getVisualStyleDisplayName(int type, const OdString& name) {
  switch (type) {
    case OdGiVisualStyle::k2DWireframe:
      return wireframe2d;
    case OdGiVisualStyle::k3DWireframe:
      return equalNoCase(name, L"Wireframe") ? wireframe : wireframe3d;
    case OdGiVisualStyle::kHidden:
      return equalNoCase(name, L"3D Hidden") ? hidden3d : hidden;
    case OdGiVisualStyle::kRealistic:
      return realistic;
    case OdGiVisualStyle::kConceptual:
      return conceptual;
    case OdGiVisualStyle::kShadesOfGray:
      return grays;
    case OdGiVisualStyle::kSketchy:
      return sketchy;
    case OdGiVisualStyle::kXRay:
      return xRay;
    case OdGiVisualStyle::kShadedWithEdges:
      return withEdges;
    case OdGiVisualStyle::kShaded:
      return shaded;
    default:
      return {};
  }
}

std::vector<VisualStyleEntry> visualStyles() {
  std::vector<VisualStyleEntry> all;
  const auto styles = curDatabase() ? curDatabase()->getVisualStyleDictionary() : Opened<OdDbDictionary>();
  if (!styles) return all;
  for (const auto& [name, id] : styles->entries()) {
    const auto style = open<OdDbVisualStyle>(id);
    if (!style || style->isInternalUseOnly()) continue;
    const OdString shown = getVisualStyleDisplayName(style->type(), name);
    all.push_back({shown.empty() ? name : shown, name, style->type(), id, !shown.empty()});
  }
  return all;
}

OdDbObjectId findVisualStyleByType(int type) {
  for (const auto& entry : visualStyles())
    if (entry.type == type) return entry.id;
  return {};
}

OdDbObjectId findVisualStyleByName(const OdString& name) {
  const auto all = visualStyles();
  for (const auto& entry : all)
    if (equalNoCase(entry.shownName, name)) return entry.id;
  for (const auto& entry : all)
    if (equalNoCase(entry.name, name) || (equalNoCase(name, L"Shade") && equalNoCase(entry.name, L"Shaded")))
      return entry.id;
  return {};
}

// Older drawings only know how faces are drawn.
OdDbObjectId styleOfCurrentViewport() {
  constexpr int types[] = {OdGiVisualStyle::k2DWireframe,    OdGiVisualStyle::k3DWireframe,
                           OdGiVisualStyle::kHidden,         OdGiVisualStyle::kShaded,
                           OdGiVisualStyle::kShaded,         OdGiVisualStyle::kShadedWithEdges,
                           OdGiVisualStyle::kShadedWithEdges};
  OdDbObjectId style;
  int mode = 0;
  withActiveViewport(OdDb::kForRead, [&](const auto& viewport) {
    style = viewport.view().visualStyle, mode = viewport.view().renderMode;
  });
  if (!style) style = findVisualStyleByType(types[std::clamp(mode, 0, int(std::size(types)) - 1)]);
  return style ? style : findVisualStyleByType(OdGiVisualStyle::k2DWireframe);
}

void setViewportVisualStyleChecked(OdDbObjectId id) {
  const OdResult result = kvdbSetViewportVisualStyle(id);
  if (result == eOnLockedLayer) KvUiMessageBox(nullptr, onLockedLayer, MB_ICONEXCLAMATION);
}

void showStyleInAllViewports(OdDbObjectId id) {
  forEachViewport(OdDb::kForWrite, curDatabase()->currentSpaceId(),
                  [id](auto& viewport) { viewport.setVisualStyle(id); });
}

bool isShownInViewport(OdDbObjectId id) {
  bool isShown = false;
  const auto look = [&](const auto& viewport) { isShown |= viewport.view().visualStyle == id; };
  const OdDbDatabase& drawing = *curDatabase();
  for (OdDbObjectId block : drawing.getSymbolTable(drawing.getBlockTableId())->newIterator())
    if (open<OdDbBlockTableRecord>(block)->isLayout()) forEachViewport(OdDb::kForRead, block, look);
  return isShown;
}

OdDbObjectId storeVisualStyle(const OdString& name, const OdString& description, const OdDbVisualStyle* like) {
  const auto styles = curDatabase()->getVisualStyleDictionary(OdDb::kForWrite);
  if (!styles) return {};
  auto stored = styles->getAt<OdDbVisualStyle>(name, OdDb::kForWrite);
  if (!stored) stored = styles->setAt(name, std::make_unique<OdDbVisualStyle>());
  if (!stored) return {};
  stored->setType(OdGiVisualStyle::kCustom);
  for (int i = 0; like && i <= OdGiVisualStyleProperties::kDisplayShadowType; ++i) stored->setTrait(i, like->trait(i));
  stored->setDescription(description), stored->setInternalUseOnly(false);
  return stored->objectId();
}
