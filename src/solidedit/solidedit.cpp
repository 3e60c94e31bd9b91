// SOLIDEDIT: faces, edges and bodies of solids changed in place.
#include "app/command.h"
#include "app/command_services.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/selection.h"
#include "fillet/solid_edges.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"
#include "solidedit/imprint.h"
#include "solids/solid3d.h"
#include "windows/resources.h"

namespace {

constexpr Text checking{25692, L"\n实体编辑自动检查:  SOLIDCHECK=%d "};
constexpr Text askPart{25693, L"\n输入实体编辑选项 [面(F)/边(E)/体(B)/放弃(U)/退出(X)] <退出>: "};
constexpr Keywords partOptions{35023, L"Face Edge Body Undo eXit _Face Edge Body Undo eXit"};
constexpr Text askFaceEdit{25715,
                           L"\n输入面编辑选项\n[拉伸(E)/移动(M)/旋转(R)/偏移(O)/倾斜(T)/删除(D)/复制(C)/颜色(L)/"
                           L"材质(A)/放弃(U)/退出(X)] <退出>: "};
constexpr Keywords faceOptions{35019,
                               L"Extrude Move Offset Rotate Taper Delete Copy coLor mAterial Undo eXit _Extrude Move "
                               L"Offset Rotate Taper Delete Copy coLor mAterial Undo eXit"};
constexpr Text askEdgeEdit{25690, L"\n输入边编辑选项 [复制(C)/着色(L)/放弃(U)/退出(X)] <退出>: "};
constexpr Keywords edgeOptions{35024, L"Copy coLor Undo eXit _Copy coLor Undo eXit"};
constexpr Text askBodyEdit{25679,
                           L"\n输入体编辑选项\n[压印(I)/分割实体(P)/抽壳(S)/清除(L)/检查(C)/放弃(U)/退出(X)] <退出>: "};
constexpr Keywords bodyOptions{35025,
                               L"Imprint cLean seParate Shell Check Undo eXit _Imprint cLean seParate Shell "
                               L"Check Undo eXit"};
constexpr Text askEdge{25706, L"\n选择边或 [放弃(U)/删除(R)]: "};
constexpr Text askSolid{25682, L"\n选择三维实体: "}, notSolid{25686, L"\n必须选择三维实体。"};
constexpr Text askBase{25710, L"\n指定基点或位移: "}, askTarget{25711, L"\n指定位移的第二点: "};
constexpr Text noMove{25712, L"\n零位移矢量，不修改。"}, askOffset{25718, L"\n指定偏移距离: "};
constexpr Text askHeight{25716, L"\n指定拉伸高度或 [路径(P)]: "}, notFlat{25717, L"\n不能拉伸非平面，操作将被忽略。"};
constexpr Text askTaperBase{25725, L"\n指定基点: "}, askTaperAxis{25726, L"\n指定沿倾斜轴的另一个点: "};
constexpr Text askTaper{25735, L"\n指定倾斜角度: "}, askShell{25683, L"\n输入抽壳偏移距离: "};
constexpr Text askAxisStart{25742, L"\n在旋转轴上指定第一个点: "}, askAxisEnd{25738, L"\n在旋转轴上指定第二个点: "};
constexpr Text askAngle{25720, L"\n指定旋转角度或 [参照(R)]: "};
constexpr Text onePiece{25681, L"\n选定的对象中不能有多个块。"};
constexpr Text isSound{25685, L"此对象是有效的 ShapeManager 实体。"},
    isUnsound{25684, L"此对象不是有效的 ShapeManager 实体。"};
constexpr wchar_t failed[] = L"\nThe solid can't be changed in this way; it stays as it was.";
constexpr wchar_t notYet[] = L"\nThis option isn't available.";

class CKvSolidEditCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"SOLIDEDITCMD"; }
  int execute() override;
  HostStatus editFaces();
  HostStatus editEdges();
  HostStatus copyEdges();
  HostStatus editBody();
  HostStatus changeFaces(const OdString& option);
  HostStatus changeBody(const OdString& option);
  HostStatus extrude(OdDbObjectId id, int face, double height);
  HostStatus replace(OdDbObjectId id, const BodyShape& shape);
  HostStatus pickSolid(OdDbObjectId& id);
  static HostStatus askMove(OdGeVector3d& by);
};

HostStatus CKvSolidEditCmd::replace(OdDbObjectId id, const BodyShape& shape) {
  if (!shape || !modeller().parts(shape).solids) return kvutPrintf(failed), RTERROR;
  undoMark();
  auto solid = open<OdDb3dSolid>(id, OdDb::kForWrite);
  return solid && solid->setShape(shape) == eOk ? RTNORM : RTERROR;
}

int CKvSolidEditCmd::execute() {
  beginUndoGroup();
  HostStatus status = RTNORM;
  while (status != RTCAN) {
    kvedPromptF(checking, shortVariable(L"SOLIDCHECK"));
    kvedInitGet(0, partOptions);
    OdString option;
    status = kvedGetKword(askPart, option);
    if (status != RTNORM || equalNoCase(option, L"eXit")) break;
    if (equalNoCase(option, L"Face")) status = editFaces();
    if (equalNoCase(option, L"Edge")) status = editEdges();
    if (equalNoCase(option, L"Body")) status = editBody();
    if (equalNoCase(option, L"Undo")) undoBack();
  }
  endUndoGroup();
  return status;
}

HostStatus CKvSolidEditCmd::editFaces() {
  for (;;) {
    kvedInitGet(0, faceOptions);
    OdString option;
    const HostStatus status = kvedGetKword(askFaceEdit, option);
    if (status != RTNORM || equalNoCase(option, L"eXit")) return status;
    if (equalNoCase(option, L"Undo")) {
      undoBack();
    } else if (equalNoCase(option, L"coLor") || equalNoCase(option, L"mAterial")) {
      kvutPrintf(notYet);
    } else if (changeFaces(option) == RTCAN) {
      return RTCAN;
    }
  }
}

HostStatus CKvSolidEditCmd::askMove(OdGeVector3d& by) {
  OdGePoint3d base, target;
  kvedInitGet(kNoEnter);
  if (const HostStatus status = askPoint(askBase, base); status != RTNORM) return status;
  kvedInitGet(0);
  const HostStatus status = askPoint(base, askTarget, target);
  if (status != RTNORM && status != RTNONE) return status;
  by = status == RTNORM ? target - base : base - kvdbUcs2Wcs(OdGePoint3d::kOrigin);
  return by.isZeroLength() ? (kvutPrintf(noMove), RTREJ) : RTNORM;
}

HostStatus CKvSolidEditCmd::extrude(OdDbObjectId id, int face, double height) {
  const BodyShape body = open<OdDb3dSolid>(id)->shape();
  const BodyParts::Face& part = modeller().parts(body).faces[size_t(face)];
  if (!part.isPlanar) return kvutPrintf(notFlat), RTERROR;
  const BodyShape grown = modeller().extrude(modeller().faceOf(body, face), part.plane.normal() * height, 0);
  if (!grown) return kvutPrintf(failed), RTERROR;
  return replace(id, modeller().combine(body, {grown}, height > 0 ? BodyOperation::kUnite : BodyOperation::kSubtract));
}

HostStatus CKvSolidEditCmd::changeFaces(const OdString& option) {
  OdDbObjectId id;
  OdArray<OdDbFullSubentPath> paths;
  HostStatus status = KvEdSolidSubentitySelector().selectFaces(id, paths);
  if (status != RTNORM || paths.isEmpty()) return status;
  if (refuseLocked(id) || refuseOutsideWorkset(id)) return RTREJ;
  if (!castTo<OdDb3dSolid>(open<OdDbEntity>(id).get())) return kvutPrintf(notSolid), RTREJ;
  std::vector<int> faces;
  for (const OdDbFullSubentPath& path : paths) faces.push_back(path.subentId.index - 1);
  const BodyShape body = open<OdDb3dSolid>(id)->shape();

  if (equalNoCase(option, L"Delete")) return replace(id, modeller().removeFaces(body, faces));
  if (equalNoCase(option, L"Move") || equalNoCase(option, L"Copy")) {
    OdGeVector3d by;
    if (status = askMove(by); status != RTNORM) return status;
    const OdGeMatrix3d matrix = OdGeMatrix3d::translation(by);
    if (equalNoCase(option, L"Move")) return replace(id, modeller().moveFaces(body, faces, matrix));
    undoMark();
    for (const OdDbFullSubentPath& path : paths) {
      auto copy = open<OdDb3dSolid>(id)->subentPtr(path);
      if (!copy || copy->transformBy(matrix) != eOk || appendEntityToCurrentSpace(std::move(copy)).isNull()) {
        return undoBack(), kvutPrintf(failed), RTERROR;
      }
    }
    return RTNORM;
  }
  if (equalNoCase(option, L"Offset") || equalNoCase(option, L"Extrude")) {
    const bool extrudes = equalNoCase(option, L"Extrude");
    double distance = 0;
    kvedInitGet(kNoEnter | kNoZero);
    if (status = kvedGetDist(nullptr, extrudes ? askHeight : askOffset, distance); status != RTNORM) return status;
    if (!extrudes) return replace(id, modeller().offsetFaces(body, faces, distance));
    if (faces.size() > 1) return kvutPrintf(failed), RTERROR;  // the numbers of the others change with the first
    return extrude(id, faces.front(), distance);
  }
  const bool tapers = equalNoCase(option, L"Taper");
  OdGePoint3d start, end;
  kvedInitGet(kNoEnter);
  if (status = askPoint(tapers ? askTaperBase : askAxisStart, start); status != RTNORM) return status;
  kvedInitGet(kNoEnter);
  if (status = askPoint(start, tapers ? askTaperAxis : askAxisEnd, end); status != RTNORM) return status;
  if (end.isEqualTo(start)) return kvutPrintf(noMove), RTREJ;
  double angle = 0;
  kvedInitGet(kNoEnter);
  if (status = getTurn(nullptr, tapers ? askTaper : askAngle, angle); status != RTNORM) return status;
  const OdGeVector3d axis = (end - start).normal();
  return replace(id, tapers ? modeller().taperFaces(body, faces, OdGePlane(start, axis), angle)
                            : modeller().moveFaces(body, faces, OdGeMatrix3d::rotation(angle, axis, start)));
}

HostStatus CKvSolidEditCmd::editEdges() {
  for (;;) {
    kvedInitGet(0, edgeOptions);
    OdString option;
    const HostStatus status = kvedGetKword(askEdgeEdit, option);
    if (status != RTNORM || equalNoCase(option, L"eXit")) return status;
    if (equalNoCase(option, L"Undo")) undoBack();
    if (equalNoCase(option, L"coLor")) kvutPrintf(notYet);
    if (equalNoCase(option, L"Copy") && copyEdges() == RTCAN) return RTCAN;
  }
}

HostStatus CKvSolidEditCmd::copyEdges() {
  std::vector<std::unique_ptr<OdDbEntity>> edges;
  OdArray<OdDbFullSubentPath> chosen;
  for (;;) {
    SelectionSet set;
    OdString word;
    const HostStatus status = CKvTrimAngleCmd::pick(askEdge, {}, set, word);
    if (status == RTCAN) return RTCAN;
    if (status == RTNONE) break;
    if (status != RTNORM || set.isEmpty() || refuseLocked(set[0].id)) continue;
    for (const OdDbFullSubentPath& path : partsUnder(set[0], OdDb::kEdgeSubentType)) {
      if (chosen.contains(path)) continue;
      chosen.append(path);
      if (auto edge = open<OdDb3dSolid>(set[0].id)->subentPtr(path)) edges.push_back(std::move(edge));
    }
  }
  if (edges.empty()) return RTNONE;
  OdGeVector3d by;
  if (const HostStatus status = askMove(by); status != RTNORM) return status;
  undoMark();
  for (auto& edge : edges) {
    edge->transformBy(OdGeMatrix3d::translation(by));
    appendEntityToCurrentSpace(std::move(edge));
  }
  return RTNORM;
}

HostStatus CKvSolidEditCmd::pickSolid(OdDbObjectId& id) {
  for (OdGePoint3d point;;) {
    kvedInitGet(0);
    const HostStatus status = kvedEntSel(askSolid, id, point);
    if (status == RTERROR && isErrnoPickFailed()) continue;
    if (status != RTNORM) return RTCAN;
    if (refuseLocked(id) || refuseOutsideWorkset(id)) continue;
    if (castTo<OdDb3dSolid>(open<OdDbEntity>(id).get())) return RTNORM;
    kvutPrintf(notSolid);
  }
}

HostStatus CKvSolidEditCmd::editBody() {
  for (;;) {
    kvedInitGet(0, bodyOptions);
    OdString option;
    const HostStatus status = kvedGetKword(askBodyEdit, option);
    if (status != RTNORM || equalNoCase(option, L"eXit")) return status;
    if (equalNoCase(option, L"Undo")) {
      undoBack();
    } else if (changeBody(option) == RTCAN) {
      return RTCAN;
    }
  }
}

HostStatus CKvSolidEditCmd::changeBody(const OdString& option) {
  OdDbObjectId id;
  if (const HostStatus status = pickSolid(id); status != RTNORM) return status;
  const BodyShape body = open<OdDb3dSolid>(id)->shape();
  if (equalNoCase(option, L"Imprint")) return undoMark(), imprintInto(id), RTNORM;
  if (equalNoCase(option, L"cLean")) return replace(id, modeller().clean(body));
  if (equalNoCase(option, L"Check")) return kvutPrintf(modeller().isValid(body) ? isSound : isUnsound), RTNORM;
  if (equalNoCase(option, L"seParate")) {
    if (modeller().parts(body).solids < 2) return kvutPrintf(onePiece), RTNONE;
    undoMark();
    OdArray<std::unique_ptr<OdDb3dSolid>> pieces;
    if (open<OdDb3dSolid>(id, OdDb::kForWrite)->separateBody(pieces) != eOk) return kvutPrintf(failed), RTERROR;
    for (auto& piece : pieces) appendEntityToCurrentSpace(std::move(piece));
    return RTNORM;
  }
  OdDbObjectId faceOwner;
  OdArray<OdDbFullSubentPath> paths;
  if (KvEdSolidSubentitySelector().selectFaces(faceOwner, paths) == RTCAN) return RTCAN;
  std::vector<int> faces;
  for (const OdDbFullSubentPath& path : paths) {
    if (faceOwner == id) faces.push_back(path.subentId.index - 1);
  }
  double distance = 0;
  kvedInitGet(kNoEnter | kNoZero);
  if (const HostStatus status = kvedGetDist(nullptr, askShell, distance); status != RTNORM) return status;
  return replace(id, modeller().shell(body, faces, -distance));
}

ANNOUNCE_COMMAND(CKvSolidEditCmd);

}  // namespace
