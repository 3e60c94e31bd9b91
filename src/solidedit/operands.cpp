#include "solidedit/operands.h"

#include <array>

#include "app/command.h"
#include "app/command_manager.h"
#include "database/open.h"
#include "editor/current_space.h"
#include "entities/curve.h"
#include "entities/spatial_index.h"
#include "solidedit/profile.h"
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
constexpr Text convertSmooth{20220, L"将选定的对象转换为平滑三维实体或曲面。"};
constexpr Text convertFaceted{20221, L"将选定的对象转换为镶嵌面的三维实体或曲面。"};

bool convertMeshes(const OdDbObjectIdArray& meshes, BodyOperands& operands) {
  if (meshes.isEmpty()) return true;
  OdString name;
  if (const RxCommand* command = RxCmdManager::currentCommand()) name = undoNameOf(command->internalName());
  const MeshAnswer answer =
      askAboutMeshes({title, formatText(notForMeshes, name), productName() + OdString(explanation), leaveOut,
                      onlyOthers, convertSmooth, convertFaceted});
  if (answer == MeshAnswer::kCancel) return false;
  if (answer == MeshAnswer::kLeaveOut) return true;
  for (OdDbObjectId id : meshes) {
    auto mesh = open<OdDbSubDMesh>(id, OdDb::kForWrite);
    bool isClosed = false;
    if (!mesh || mesh->isWatertight(isClosed) != eOk) continue;
    auto body = bodyFrom(mesh->toBody(answer == MeshAnswer::kSmooth), isClosed);
    if (!body) continue;
    body->setPropertiesFrom(mesh.get());
    const OdDbObjectId made = lmutads::postToDb(std::move(body));
    if (made.isNull()) continue;
    (isClosed ? operands.solids : operands.surfaces).append(made);
    mesh->erase();
  }
  return true;
}

}  // namespace

PreferredBodies::PreferredBodies()
    : PreferredObjects([](OdDbObjectId id) {
        const std::array bodies{OdDb3dSolid::desc(), OdDbBody::desc(), OdDbRegion::desc(), OdDbSubDMesh::desc()};
        return std::ranges::any_of(bodies, [&](const auto* body) { return id.objectClass()->isDerivedFrom(body); });
      }) {}

bool sortOperands(const SelectionSet& set, BodyOperands& operands) {
  OdDbObjectIdArray meshes;
  for (OdDbObjectId id : set.ids()) {
    const auto entity = open<OdDbEntity>(id);
    if (castTo<OdDb3dSolid>(entity.get())) {
      operands.solids.append(id);
    } else if (castTo<OdDbBody>(entity.get())) {
      operands.surfaces.append(id);
    } else if (castTo<OdDbRegion>(entity.get())) {
      operands.regions.append(id);
    } else if (castTo<OdDbSubDMesh>(entity.get())) {
      meshes.append(id);
    } else {
      ++operands.ignored;
    }
  }
  operands.hasMeshes = !meshes.isEmpty();
  return convertMeshes(meshes, operands);
}

MeshAnswer askAboutMeshes(const MeshQuestion& question) {
  CKvSelectMessageboxDlg box;
  box.SetWindowWidth(500), box.SetTitleText(question.title);
  box.SetWarnningText(question.text), box.SetWarnningDescription(question.explanation);
  box.AddSelectedItem(question.leaveOut, question.note);
  box.AddSelectedItem(question.smooth), box.AddSelectedItem(question.faceted);
  box.SetCancelButtonText({});
  if (box.DoModal() != IDOK) return MeshAnswer::kCancel;
  return MeshAnswer(int(MeshAnswer::kLeaveOut) + box.SelectResult());
}

bool areApart(const BodyEntity& one, const BodyEntity& other) {
  OdGeExtents3d own, others;
  if (one.isNull() || other.isNull() || one.getGeomExtents(own) || other.getGeomExtents(others)) return true;
  return areApart(own, others, 1e-7);  // flat ones may lie in one plane
}

OdResult commonOf(const BodyEntity& one, const BodyEntity& other, OdArray<std::unique_ptr<OdDbEntity>>& common) {
  if (areApart(one, other)) return eOk;
  return takeCommon(one, other, modeller().combine(one.shape(), {other.shape()}, BodyOperation::kIntersect), common);
}

OdResult takeCommon(const BodyEntity& one, const BodyEntity& other, const BodyShape& shared,
                    OdArray<std::unique_ptr<OdDbEntity>>& common) {
  const bool areSolids = castTo<OdDb3dSolid>(&one) && castTo<OdDb3dSolid>(&other);
  if (!shared) return eInvalidInput;
  if (auto body = bodyFrom(shared, areSolids)) {
    if (!areSolids || modeller().measure(shared).volume > 1e-9) common.append(std::move(body));
    return eOk;
  }
  if (castTo<OdDb3dSolid>(&one) || castTo<OdDb3dSolid>(&other)) return eOk;
  const BodyShape lines = modeller().crossing(one.shape(), other.shape());
  if (!lines) return eOk;
  for (const BodyParts::Edge& edge : modeller().parts(lines).edges) {
    if (auto curve = OdDbCurve::fromGeCurve(*edge.curve)) common.append(std::move(curve));
  }
  return eOk;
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
