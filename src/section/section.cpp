// SECTION: regions where a plane cuts solids.
#include "app/command.h"
#include "app/command_services.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "entities/curve.h"
#include "section/cutting_plane.h"
#include "solidedit/operands.h"
#include "solids/region.h"
#include "solids/solid3d.h"
#include "solids/sub_d_mesh.h"
#include "windows/resources.h"

namespace {

constexpr Text askObjects{22364, L"\n选择对象: "};
constexpr Text nothingSelected{22362, L"\n未选定对象。未选定任何实体、曲面或网格。"};
constexpr Text nothingToCut{22363, L"未选定任何实体、曲面或网格。"};
constexpr Text missed{22383, L"\n截面不与 %d 个选定实体相交。"};
constexpr CuttingPlaneTexts planeTexts{
    .plane{22365, L"\n指定 截面 上的第一个点，依照 [对象(O)/Z 轴(Z)/视图(V)/XY(XY)/YZ(YZ)/ZX(ZX)/三点(3)] <三点>: "},
    .options{35000, L"Object Zaxis View XY YZ ZX 3points _Object Zaxis View XY YZ ZX 3points"},
    .first{22366, L"\n指定平面上的第一个点: "},
    .second{22367, L"\n指定平面上的第二个点: "},
    .third{22369, L"\n指定平面上的第三个点: "},
    .sameAsFirst{22368, L"\n第一点与第二点不能相同。"},
    .inLine{22370, L"\n需要一个与第一及第二点不同且不共线的点。"},
    .onPlane{22375, L"\n指定剖面上的点: "},
    .onAxis{22376, L"\n指定平面 Z 轴 (法向) 上的点: "},
    .noAxis{22377, L"\n平面上的点与平面 Z 轴上的点不能相同。"},
    .through{{22378, L"\n指定当前视图平面上的点 <0,0,0>: "},
             {22379, L"\n指定 XY 平面上的点 <0,0,0>: "},
             {22380, L"\n指定 YZ 平面上的点 <0,0,0>: "},
             {22381, L"\n指定 ZX 平面上的点 <0,0,0>: "}},
    .curve{22371, L"\n选择圆、椭圆、圆弧、二维样条曲线或二维多段线: "},
    .noPlane{22374, L"\n无法提取选定对象的平面。"}};

class CKvSectionCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"SECTIONCMD"; }
  int execute() override;
  bool addSection(const BodyShape& section) const;

  OdGePlane plane_;
};

bool canBeCut(const OdDbEntity* entity) {
  return entity && (dynamic_cast<const BodyEntity*>(entity) || entity->isKindOf(OdDbSubDMesh::desc()));
}

BodyShape shapeOf(const OdDbEntity& entity) {
  if (const auto* mesh = castTo<OdDbSubDMesh>(&entity)) return mesh->toBody(false);
  return dynamic_cast<const BodyEntity&>(entity).shape();
}

int CKvSectionCmd::execute() {
  auto preferred = std::make_optional<PreferredBodies>();
  RxSelectSet selection = RxSelectSet::editable();
  selection.setSubentity(false);
  const SelectResult selected = selection.userSelect(askObjects);
  preferred.reset();
  if (selected == kSelectCancelled) return RTCAN;
  if (selected != kSelected || selection.isEmpty()) return kvutPrintf(nothingSelected), RTERROR;
  OdDbObjectIdArray bodies;
  for (OdDbObjectId id : selection.ids()) {
    if (canBeCut(open<OdDbEntity>(id).get())) bodies.append(id);
  }
  if (bodies.isEmpty()) return kvedPrompt(nothingToCut), RTERROR;
  OdGePoint3d picked;  // relative points start there
  const bool isPicked = selection.pickPointAt(selection.length() - 1, picked) == RTNORM;
  lmutads::setVar(L"LASTPOINT", isPicked ? kvdbWcs2Ucs(picked) : OdGePoint3d());
  if (const HostStatus status = askCuttingPlane(planeTexts, plane_); status != RTNORM) return status;
  std::vector<BodyShape> shapes;
  for (OdDbObjectId id : bodies) shapes.push_back(shapeOf(*open<OdDbEntity>(id)));
  int misses = 0;
  for (const BodyShape& section : modeller().sectionEach(shapes, plane_)) misses += !addSection(section);
  if (misses) kvedPromptF(missed, misses);
  return RTNORM;
}

// A region for a solid, the curves where a surface is cut.
bool CKvSectionCmd::addSection(const BodyShape& section) const {
  if (!section) return false;
  const BodyParts& parts = modeller().parts(section);
  std::unique_ptr<OdDbRegion> region;
  for (size_t i = 0; i < parts.faces.size(); ++i) {
    auto face = regionOfFace(parts, int(i));
    if (region && face) region->booleanOper(OdDb::kBoolUnite, *face);
    if (!region) region = std::move(face);
  }
  if (region) {
    region->setDatabaseDefaults();
    return !appendEntityToCurrentSpace(std::move(region)).isNull();
  }
  for (const BodyParts::Edge& edge : parts.edges) {
    auto curve = OdDbCurve::fromGeCurve(*edge.curve);
    if (!curve) continue;
    curve->setDatabaseDefaults();
    appendEntityToCurrentSpace(std::move(curve));
  }
  return !parts.edges.empty();
}

ANNOUNCE_COMMAND(CKvSectionCmd);

}  // namespace
