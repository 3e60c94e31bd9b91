// STATUS: the state of the drawing, its settings and the machine.
#include <filesystem>
#include <fstream>

#include "app/command.h"
#include "core/shown_path.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "database/styles/material.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/views.h"
#include "geometry/plane.h"
#include "prompts/name_lists.h"
#include "prompts/number_text.h"
#include "windows/resources.h"

namespace {

constexpr Text objectCount{22294, L"%d 个对象在%s中"};
constexpr Text modelLimits{22286, L"模型空间图形界限"}, paperLimits{22288, L"图纸空间图形界限"};
constexpr Text modelUses{22287, L"模型空间使用"}, paperUses{22289, L"图纸空间使用"};
constexpr Text uncheckedLimits{22290, L"\n%s       X: %10s   Y: %10s  (关)"}, ofWorld{22306, L"  (世界)"};
constexpr Text lowOver{22293, L"\n%s           X: %10s   Y: %10s **超过"};
constexpr Text highOver{22292, L"\n                       X: %10s   Y: %10s **超过"};
constexpr Text usesNothing{22291, L"\n%s           *无*"};
constexpr Text displayShows{22285, L"\n显示范围               X: %10s   Y: %10s"};
constexpr Text baseLine{22282, L"\n插入基点               X: %10s   Y: %10s   Z: %10s"};
constexpr Text snapLine{22283, L"\n捕捉分辨率             X: %10s   Y: %10s"};
constexpr Text gridLine{22284, L"\n栅格间距               X: %10s   Y: %10s\n"};
constexpr wchar_t secondPoint[] = L"\n                       X: %10s   Y: %10s";

constexpr Text inModel{22295, L"\n当前空间:             模型空间"}, inPaper{22296, L"\n当前空间:             图纸空间"};
constexpr Text layoutLine{22297, L"\n当前布局:             %s"};
constexpr Text layerLine{22281, L"\n当前图层:             %s"}, layerIsOff{22305, L" (关)"};
constexpr Text colorByLayer{22278, L"\n当前颜色:             BYLAYER -- %u"};
constexpr Text namedColorByLayer{22277, L"\n当前颜色:             BYLAYER -- %u (%s)"};
constexpr Text colorLine{22279, L"\n当前颜色:             %s"},
    namedColorLine{22280, L"\n当前颜色:             %s (%s)"};
constexpr Text colorNames[] = {{22298, L"红"}, {22299, L"黄"},   {22300, L"绿"}, {22301, L"青"},
                               {22302, L"蓝"}, {22303, L"洋红"}, {22304, L"白"}};
constexpr Text linetypeOfLayer{22274, L"\n当前线型:             %s -- \"%s\""};
constexpr Text linetypeLine{22275, L"\n当前线型:             \"%s\""};
constexpr Text materialOfLayer{22272, L"\n当前材质:             %s -- \"%s\""};
constexpr Text materialLine{22273, L"\n当前材质:             \"%s\""};
constexpr Text weightByLayer{22267, L"\n当前线宽:             BYLAYER"};
constexpr Text weightByBlock{22268, L"\n当前线宽:             BYBLOCK"};
constexpr Text usualWeight{22269, L"\n当前线宽:             默认"};
constexpr Text weightLine{22270, L"\n当前线宽:             %.2f mm"},
    weightInInches{22271, L"\n当前线宽:             %.3f\""};
constexpr Text plotStyleLine{22276, L"\n当前打印样式:         %s"};
constexpr Text elevationLine{22266, L"\n当前标高:             %s  厚度:  %s"};

struct Aid {
  const wchar_t* variable;
  Text on, off;
};
constexpr Aid aids[] = {{L"FILLMODE", {22254, L"填充 开"}, {22255, L"填充 关"}},
                        {L"GRIDMODE", {22256, L"  栅格 开"}, {22257, L"  栅格 关"}},
                        {L"ORTHOMODE", {22258, L"  正交 开"}, {22259, L"  正交 关"}},
                        {L"QTEXTMODE", {22260, L"  快速文字 开"}, {22261, L"  快速文字 关"}},
                        {L"SNAPMODE", {22262, L"  捕捉 开"}, {22263, L"  捕捉 关"}},
                        {L"TABMODE", {22264, L"  数字化仪 开"}, {22265, L"  数字化仪 关"}}};

constexpr Text snapsLine{22239, L"\n对象捕捉模式:   "}, noSnaps{22307, L"\n对象捕捉模式:    无"};
struct SnapName {
  int bit;
  Text name;
};
constexpr SnapName snapNames[] = {{4, {22240, L" 圆心,"}},    {1, {22241, L" 端点,"}},   {64, {22242, L" 插入点,"}},
                                  {32, {22243, L" 交点,"}},   {2, {22244, L" 中点,"}},   {512, {22245, L" 最近点,"}},
                                  {8, {22246, L" 节点,"}},    {128, {22247, L" 垂足,"}}, {16, {22248, L" 象限点,"}},
                                  {1024, {22249, L" 快速,"}}, {256, {22250, L" 切点,"}}, {2048, {22251, L" 外观交点,"}},
                                  {4096, {22252, L" 延伸,"}}, {8192, {22253, L" 平行,"}}};

constexpr Text drawingDisk{22237, L"\n可用图形磁盘 (%s) 空间: %.1f MB"};
constexpr Text temporaryDisk{22238, L"\n可用临时磁盘 (%s) 空间: %.1f MB"};
constexpr Text physicalMemory{22235, L"\n可用物理内存: %.1f MB (物理内存总量 %.1f MB)。"};
constexpr Text swapSpace{22236, L"\n可用交换文件空间: %.1f MB (共 %.1f MB)。"};

OdString shown(double value) { return distanceToString(value, 1e9 - 5e-5); }

template <class T>
T valueOf(const wchar_t* name) {
  T value{};
  lmutads::getVar(name, value);
  return value;
}

bool isModelTab(const OdDbDatabase& drawing) { return drawing.currentSpaceId() == drawing.getModelSpaceId(); }

OdGeExtents3d inUcs(const OdGePoint3dArray& points) {
  OdGeExtents3d box;
  for (const OdGePoint3d& point : points) box.addPoint(kvdbWcs2Ucs(point));
  return box;
}

void reportLimitsAndExtents(bool isModel) {
  const auto limMin = valueOf<OdGePoint2d>(L"LIMMIN"), limMax = valueOf<OdGePoint2d>(L"LIMMAX");
  constexpr wchar_t checkedLimits[] = L"\n%s       X: %10s   Y: %10s";
  const std::wstring_view limits = shortVariable(L"LIMCHECK") ? std::wstring_view(checkedLimits) : uncheckedLimits;
  kvutPrintf(limits, OdString(isModel ? modelLimits : paperLimits), shown(limMin.x), shown(limMin.y));
  if (kvedGetCurrentUCS() != OdGeMatrix3d()) kvutPrintf(ofWorld);
  kvutPrintf(secondPoint, shown(limMax.x), shown(limMax.y));

  const OdString uses = isModel ? modelUses : paperUses;
  const auto low = valueOf<OdGePoint3d>(L"EXTMIN"), high = valueOf<OdGePoint3d>(L"EXTMAX");
  if (high.x < low.x || high.y < low.y) return kvutPrintf(usesNothing, uses);
  OdGePoint3dArray corners;
  for (double x : {low.x, high.x}) {
    for (double y : {low.y, high.y}) corners.append({x, y, low.z}), corners.append({x, y, high.z});
  }
  const OdGeExtents3d box = inUcs(corners);
  const bool isLowOver = limMin.x > box.minPoint.x || limMin.y > box.minPoint.y;
  const bool isHighOver = box.maxPoint.x > limMax.x || box.maxPoint.y > limMax.y;
  kvutPrintf(isLowOver ? std::wstring_view(lowOver) : L"\n%s           X: %10s   Y: %10s", uses, shown(box.minPoint.x),
             shown(box.minPoint.y));
  kvutPrintf(isHighOver ? std::wstring_view(highOver) : secondPoint, shown(box.maxPoint.x), shown(box.maxPoint.y));
}

// What the view shows, led along its direction into the plane of the UCS.
void reportDisplay() {
  const ViewState view = currentView();
  const double h = view.height / 2, w = h * currentAspect();
  const OdGeMatrix3d toWorld = lmutads::getCurViewWcs2DcsMatrix().inverse();
  const OdGeVector3d normal = ucsNormalVector(), direction = view.direction.normal();
  const OdGePoint3d origin = kvdbUcs2Wcs(OdGePoint3d());
  const double slope = direction.dotProduct(normal);
  OdGePoint3dArray corners;
  for (double x : {view.center.x - w, view.center.x + w}) {
    for (double y : {view.center.y - h, view.center.y + h}) {
      OdGePoint3d corner = toWorld * OdGePoint3d(x, y, 0);
      if (std::abs(slope) > 1e-10) corner += direction * ((origin - corner).dotProduct(normal) / slope);
      corners.append(corner);
    }
  }
  const OdGeExtents3d box = inUcs(corners);
  kvutPrintf(displayShows, shown(box.minPoint.x), shown(box.minPoint.y));
  kvutPrintf(secondPoint, shown(box.maxPoint.x), shown(box.maxPoint.y));
}

void reportBaseSnapGrid() {
  const auto base = valueOf<OdGePoint3d>(L"INSBASE");
  const auto snap = valueOf<OdGePoint2d>(L"SNAPUNIT"), grid = valueOf<OdGePoint2d>(L"GRIDUNIT");
  kvutPrintf(baseLine, shown(base.x), shown(base.y), shown(base.z));
  kvutPrintf(snapLine, shown(snap.x), shown(snap.y));
  kvutPrintf(gridLine, shown(grid.x), shown(grid.y));
}

void reportColor(const OdDbDatabase& drawing, const OdDbLayerTableRecord& layer) {
  const OdCmColor color = drawing.cecolor();
  if (color.isByBlock()) return kvutPrintf(colorLine, valueOf<OdString>(L"CECOLOR"));
  const int index = color.isByLayer() ? layer.color().colorIndex() : color.colorIndex();
  const OdString name = index >= 1 && index <= 7 ? OdString(colorNames[index - 1]) : OdString();
  if (color.isByLayer()) return kvutPrintf(name.empty() ? colorByLayer : namedColorByLayer, index, name);
  kvutPrintf(name.empty() ? colorLine : namedColorLine, formatText(L"%d", index), name);
}

void reportWeight(OdDb::LineWeight weight) {
  if (weight == OdDb::kLnWtByLayer) return kvutPrintf(weightByLayer);
  if (weight == OdDb::kLnWtByBlock) return kvutPrintf(weightByBlock);
  if (weight == OdDb::kLnWtByLwDefault) return kvutPrintf(usualWeight);
  if (shortVariable(L"LWUNITS", 1) == 1) return kvutPrintf(weightLine, int(weight) / 100.0);
  kvutPrintf(weightInInches, int(weight) / 2540.0);
}

void reportProperties(const OdDbDatabase& drawing) {
  const auto layer = open<OdDbLayerTableRecord>(drawing.clayer());
  kvutPrintf(L"%s%s", formatText(layerLine, layer->getName()), layer->isOff() ? OdString(layerIsOff) : OdString());
  reportColor(drawing, *layer);

  const auto linetype = valueOf<OdString>(L"CELTYPE"), material = valueOf<OdString>(L"CMATERIAL");
  if (equalNoCase(linetype, L"ByLayer")) {
    kvutPrintf(linetypeOfLayer, L"BYLAYER", getSymbolRecordNameChecked(layer->linetypeObjectId()));
  } else if (equalNoCase(linetype, L"ByBlock")) {
    OdString line = formatText(linetypeLine, L"BYBLOCK");
    line.replace(L"\"", L"");
    kvutPrintf(L"%s", line);
  } else {
    kvutPrintf(linetypeLine, linetype);
  }
  const auto ofLayer = open<OdDbMaterial>(layer->materialId());
  if (equalNoCase(material, L"ByLayer")) {
    kvutPrintf(materialOfLayer, L"BYLAYER", ofLayer ? ofLayer->name() : OdString(L"Global"));
  } else {
    kvutPrintf(materialLine, material);
  }
  reportWeight(drawing.celweight());
  if (!drawing.plotStyleMode()) kvutPrintf(plotStyleLine, valueOf<OdString>(L"CPLOTSTYLE"));
  kvutPrintf(elevationLine, shown(realVariable(L"ELEVATION")), shown(realVariable(L"THICKNESS")));
}

void reportAids() {
  OdString line;
  for (const Aid& aid : aids) line += shortVariable(aid.variable) ? OdString(aid.on) : OdString(aid.off);
  kvutPrintf(L"\n%s", line);

  const int modes = shortVariable(L"OSMODE");
  if (!modes) return kvutPrintf(noSnaps);
  line = snapsLine;
  for (const SnapName& snap : snapNames) {
    if (modes & snap.bit) line += OdString(snap.name);
  }
  kvutPrintf(L"%s", line.trimRight(L","));
}

void reportDisk(std::wstring_view pattern, const OdString& folder) {
  std::error_code error;
  const auto space = std::filesystem::space(nativePath(folder), error);
  if (!error) kvutPrintf(pattern, shownPath(folder), double(space.free) / (1 << 20));
}

// Kilobytes, as the system tells them.
double memoryInMb(const std::string& facts, const std::string& name) {
  const size_t at = facts.find(name + ":");
  return at == facts.npos ? 0 : std::strtod(facts.c_str() + at + name.size() + 1, nullptr) / 1024;
}

void reportMachine() {
  reportDisk(drawingDisk, valueOf<OdString>(L"DWGPREFIX"));
  reportDisk(temporaryDisk, valueOf<OdString>(L"TEMPPREFIX"));
  std::ifstream file("/proc/meminfo");
  const std::string facts(std::istreambuf_iterator<char>(file), {});
  if (facts.empty()) return;
  kvutPrintf(physicalMemory, memoryInMb(facts, "MemAvailable"), memoryInMb(facts, "MemTotal"));
  kvutPrintf(swapSpace, memoryInMb(facts, "SwapFree"), memoryInMb(facts, "SwapTotal"));
}

class CKvStatusCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"STATUSCMD"; }
  int execute() override {
    const KvApDocument* document = kvDocManagerPtr()->curDocument();
    if (!document) return RTERROR;
    const OdDbDatabase& drawing = *document->database();
    const OdString file = document->fileName();
    const bool isModel = isModelTab(drawing);
    kvutPrintf(objectCount, drawing.approxNumObjects(), file.empty() ? document->title() : shownPath(file));
    reportLimitsAndExtents(isModel);
    reportDisplay();
    reportBaseSnapGrid();
    kvutPrintf(isModel ? inModel : inPaper);
    kvutPrintf(layoutLine, valueOf<OdString>(L"CTAB"));
    reportProperties(drawing);
    reportAids();
    reportMachine();
    return RTNORM;
  }
};
ANNOUNCE_COMMAND(CKvStatusCmd);

}  // namespace
