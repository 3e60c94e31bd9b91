#include "solidedit/operands.h"

#include "app/command.h"
#include "app/command_manager.h"
#include "database/open.h"
#include "editor/current_space.h"
#include "solids/solid3d.h"
#include "solids/sub_d_mesh.h"
#include "windows/choice_box.h"
#include "windows/resources.h"

namespace {

constexpr Text notForMeshes{20215, L"选择集中的对象不支持 %s 命令。希望执行什么操作？"};
constexpr Text title{20216, L"网格 - 转换为三维实体或曲面？"};
constexpr Text explanation{
    20217,
    L"可以尝试将选择集中的网格对象转为三维实体或曲面对象，然后继续当前操作。闭合的网格将转换为实体，"
    L"开放的网格将转换为曲面。"};
constexpr Text leaveOut{20218, L"从选择集中过滤网格对象"},
    onlyOthers{20219, L"完成该操作后，选择集中将仅留下有效对象。"};
constexpr Text convertFaceted{20221, L"将选定的对象转换为镶嵌面的三维实体或曲面。"};

OdDbObjectId solidFromMesh(OdDbObjectId id) {
  auto mesh = open<OdDbSubDMesh>(id, OdDb::kForWrite);
  bool isClosed = false;
  if (!mesh || mesh->isWatertight(isClosed) != eOk || !isClosed) return {};
  OdGePoint3dArray points;
  std::vector<int> faces;
  mesh->forEachTriangle([&](const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& c) {
    const int first = points.length();
    points.append(a), points.append(b), points.append(c);
    faces.insert(faces.end(), {3, first, first + 1, first + 2});
  });
  auto solid = std::make_unique<OdDb3dSolid>();
  const BodyShape shape = modeller().fromFacets(points, faces, true);
  if (!shape || solid->setShape(shape) != eOk || solid->isNull()) return {};
  solid->setPropertiesFrom(mesh.get());
  const OdDbObjectId made = lmutads::postToDb(std::move(solid));
  if (!made.isNull()) mesh->erase();
  return made;
}

bool convertMeshes(const OdDbObjectIdArray& meshes, OdDbObjectIdArray& solids) {
  if (meshes.isEmpty()) return true;
  OdString name;
  if (const RxCommand* command = RxCmdManager::currentCommand()) name = undoNameOf(command->internalName());
  CKvSelectMessageboxDlg question;
  question.SetWindowWidth(500), question.SetTitleText(title);
  question.SetWarnningText(formatText(notForMeshes, name)), question.SetWarnningDescription(explanation);
  question.AddSelectedItem(leaveOut, onlyOthers), question.AddSelectedItem(convertFaceted);
  question.SetCancelButtonText({});
  if (question.DoModal() != IDOK) return false;
  if (question.SelectResult() == 0) return true;
  for (OdDbObjectId id : meshes) {
    if (const OdDbObjectId solid = solidFromMesh(id); !solid.isNull()) solids.append(solid);
  }
  return true;
}

}  // namespace

bool sortOperands(const SelectionSet& set, BodyOperands& operands) {
  OdDbObjectIdArray meshes;
  for (OdDbObjectId id : set.ids()) {
    const auto entity = open<OdDbEntity>(id);
    if (castTo<OdDb3dSolid>(entity.get())) {
      operands.solids.append(id);
    } else if (castTo<OdDbRegion>(entity.get())) {
      operands.regions.append(id);
    } else if (castTo<OdDbSubDMesh>(entity.get())) {
      meshes.append(id);
    } else {
      ++operands.ignored;
    }
  }
  operands.hasMeshes = !meshes.isEmpty();
  return convertMeshes(meshes, operands.solids);
}

OdArray<OdDbObjectIdArray> coplanarGroups(const OdDbObjectIdArray& regions) {
  std::vector<std::pair<OdGePlane, OdDbObjectIdArray>> planes;
  for (OdDbObjectId id : regions) {
    const auto region = open<OdDbRegion>(id);
    OdGePlane plane;
    if (!region || region->getPlane(plane) != eOk) continue;
    const auto same =
        std::find_if(planes.begin(), planes.end(), [&](const auto& group) { return group.first.isCoplanarTo(plane); });
    if (same == planes.end()) {
      planes.push_back({plane, {id}});
    } else {
      same->second.append(id);
    }
  }
  OdArray<OdDbObjectIdArray> groups;
  for (const auto& [plane, group] : planes) {
    if (group.length() > 1) groups.append(group);
  }
  return groups;
}
