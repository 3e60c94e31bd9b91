#include "fillet/corner_command.h"

#include "annotation/leader.h"
#include "core/variables.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/views.h"
#include "entities/helix.h"
#include "entities/planar_polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline_shape.h"
#include "prompts/prompts.h"

namespace {

constexpr Text allUndone{27520, L"\n命令已完全放弃。"};
constexpr Text onLockedLayer{25918, L"\n该对象在锁定的图层上。"};
constexpr Text notPlanar{25767, L"\n图元是非平面的。"};
constexpr Text neighboursOnly{25773, L"\n多段线中的直线必须是连续的 或被一条线段断开。\n*无效*"};
constexpr Text diverge{25772, L"\n直线发散 \n*无效* "};
constexpr Text trims{27508, L"修剪"}, doesNotTrim{27509, L"不修剪"};
constexpr Text askTrim{27517, L"\n输入修剪模式选项 [修剪(T)/不修剪(N)] <%s>: "};
constexpr Text selectPolyline{27521, L"选择二维多段线: "};
constexpr Text notCoplanar{27525, L"\n两个对象不共面。"};
constexpr Text noPolyline{27529, L"选择的对象不是二维多段线\n"};
constexpr Text fittedPolyline{257763, L"\n无法用样条曲线或曲线形多段线圆角直线。"};
constexpr Keywords trimWords{35053, L"Trim Notrim _Trim Notrim"};
constexpr int kKeywordTyped = 2, kEnterPressed = 52;

bool isFitted(const OdDbEntity& entity) {
  const auto* polyline = castTo<OdDb2dPolyline>(&entity);
  return polyline && polyline->polyType() != OdDb::k2dSimplePoly;
}

// Where a curve was picked; one that a window took counts from its start.
bool readPicked(const SelectedObject& picked, CorneredObject& object) {
  auto curve = open<OdDbCurve>(picked.id);
  if (!curve) return false;
  OdGePoint3d point;
  if (picked.by == SelectedBy::kPick) {
    if (curve->getClosestPointTo(picked.point, picked.direction, point) != eOk) return false;
  } else if (curve->getStartPoint(point) != eOk && curve->getPointAtParam(0, point) != eOk) {
    return false;
  }
  return readCorneredObject(*curve, point, object);
}

// Smooth joints have no corner.
bool isSmooth(const OdGiPolyline& shape, int first, int second) {
  const PathSegment a = segmentOf(shape, first), b = segmentOf(shape, second);
  const auto runsOn = [](const PathSegment& from, const PathSegment& to) {
    return from.end.isEqualTo(to.start, OdGeTol(1e-9)) &&
           from.derivativeAt(1, 1).isCodirectionalTo(to.derivativeAt(0, 1), OdGeTol(1e-6));
  };
  return runsOn(a, b) || runsOn(b, a);
}

}  // namespace

bool CKvTrimAngleCmd::isTrimming() { return shortVariable(L"TRIMMODE") == 1; }

OdString CKvTrimAngleCmd::trimModeName() { return isTrimming() ? trims : doesNotTrim; }

int CKvTrimAngleCmd::execute() {
  isForProgram_ = lmutads::isCalledLispOrArx();
  kvedPrompt(settings());
  beginUndoGroup();
  const HostStatus status = askCorner(false);
  endUndoGroup();
  return status;
}

// One object under the cursor. Missed picks are asked for again; RTNONE on Enter, RTCAN.
HostStatus CKvTrimAngleCmd::pickOne(const OdString& prompt, SelectedObject& picked) {
  for (;;) {
    OdGePoint3d point;
    kvedInitGet(0);
    const HostStatus status = kvedEntSel(prompt, picked.id, point);
    if (status == RTERROR && shortVariable(L"ERRNO") == kEnterPressed) return RTNONE;
    if (status == RTCAN || status == RTNONE) return status;
    if (status != RTNORM) continue;
    if (lmutads::isObjLocked(picked.id)) {
      kvutPrintf(onLockedLayer);
      continue;
    }
    picked.by = SelectedBy::kPick;
    picked.point = kvdbUcs2Wcs(point);
    picked.direction = sightOf(picked.point);
    return RTNORM;
  }
}

HostStatus CKvTrimAngleCmd::pick(const OdString& prompt, const OdString& keywords, SelectionSet& set,
                                 OdString& keyword) {
  const SelectionPrompts prompts{prompt,
                                 {},
                                 keywords,
                                 [&](const OdString& word) {
                                   keyword = word;
                                   return SelectionReply{SelectionReply::kEnd, {}, {}, {}};
                                 },
                                 {}};
  const TemporaryVariable oneByOne(L"PICKADD", 0);
  for (;;) {
    set.clear();
    const HostStatus status = kvedSSGet(L"_:C:S:$:K-A-G-P", prompts, set);
    if (status == RTERROR) {
      const int reason = shortVariable(L"ERRNO");
      if (reason == kKeywordTyped && !keyword.isEmpty()) return RTKWORD;
      if (reason == kEnterPressed) return RTNONE;
      continue;
    }
    if (status != RTNORM) return status;
    for (OdDbObjectId id : set.ids()) {
      if (!lmutads::isObjLocked(id)) continue;
      kvutPrintf(onLockedLayer), kvutPrintf(L"\n");
      set.remove(id);
    }
    if (!set.isEmpty()) return RTNORM;
  }
}

// ---- First object, and options ----

HostStatus CKvTrimAngleCmd::askCorner(bool repeating) {
  const Texts& say = texts();
  for (;;) {
    SelectionSet picked;
    OdString keyword;
    HostStatus status = pick(isForProgram_ ? say.askFirstForProgram : say.askFirst,
                             isForProgram_ ? say.optionsForProgram : say.options, picked, keyword);
    if (status == RTKWORD) {
      bool goesOn = true;
      status = commonOption(keyword, repeating, goesOn);
      if (!goesOn) return status;
      continue;
    }
    if (status != RTNORM) return status;
    if (picked[0].id.objectClass()->dxfName() == L"3DSOLID") {
      if (changeSolid(picked) == kEndCommand) return RTNORM;
      continue;
    }
    CorneredObject first;
    int index = 0;
    const auto canTake = [&] {
      auto entity = open<OdDbEntity>(picked[index].id);
      return entity && isSupported(*entity) && readPicked(picked[index], first);
    };
    while (index < picked.length() && !canTake()) ++index;
    if (index == picked.length()) {
      kvutPrintf(say.wrongObject);
      continue;
    }
    SelectionSet rest;
    for (int i = index + 1; i < picked.length(); ++i) rest.add(picked[i]);
    return askSecond(first, rest);
  }
}

HostStatus CKvTrimAngleCmd::commonOption(const OdString& keyword, bool repeating, bool& goesOn) {
  if (equalNoCase(keyword, L"Polyline")) return goesOn = false, changePolyline();
  if (equalNoCase(keyword, L"Undo")) {
    const bool isLast = undoMarkCount() == 1;
    undoBack();
    if (isLast) kvutPrintf(allUndone);
    return RTNORM;
  }
  if (equalNoCase(keyword, L"Trim")) {
    const HostStatus status = askTrimMode();
    goesOn = status != RTCAN;
    return status;
  }
  if (equalNoCase(keyword, L"Multiple")) {
    if (repeating) return RTNORM;
    goesOn = false;
    HostStatus status = RTNORM;
    while (status != RTCAN && status != RTNONE) status = askCorner(true);
    return status;
  }
  goesOn = option(keyword) != kEndCommand;
  if (isForProgram_) goesOn = false;  // a program sets a value and goes its way
  return goesOn ? RTNORM : RTCAN;
}

HostStatus CKvTrimAngleCmd::askTrimMode() {
  kvedInitGet(0, trimWords);
  OdString word;
  const HostStatus status = kvedGetKword(formatText(askTrim, trimModeName()), word);
  if (status == RTNORM) lmutads::setVar(L"TRIMMODE", equalNoCase(word, L"Trim") ? 1 : 0);
  return status;
}

// ---- Second object ----

HostStatus CKvTrimAngleCmd::askSecond(const CorneredObject& first, const SelectionSet& rest) {
  const Texts& say = texts();
  const Highlighted highlighted(SelectionSet({first.id}));
  CorneredObject second;
  for (const SelectedObject& object : rest) {  // a window took both at once
    auto entity = open<OdDbEntity>(object.id);
    const bool fits = entity && isSupported(*entity) && readPicked(object, second);
    entity.close();
    if (fits) return join(first, second, false);
  }
  for (;;) {
    SelectedObject picked;
    const HostStatus status = pickOne(say.askSecond, picked);
    if (status == RTCAN) return RTCAN;
    if (status != RTNORM) continue;
    const bool sharp = lmedIsPressShift();
    if (picked.id == first.id && !first.isPolyline()) return kvutPrintf(say.itself), RTCAN;
    auto entity = open<OdDbEntity>(picked.id);
    if (!entity || !isSupported(*entity) || !readPicked(picked, second)) {
      kvutPrintf(say.wrongObject);
      continue;
    }
    entity.close();
    return second.id == first.id ? joinSegments(first, second, sharp) : join(first, second, sharp);
  }
}

HostStatus CKvTrimAngleCmd::join(const CorneredObject& first, const CorneredObject& second, bool sharp) {
  const auto refuse = [](const OdString& why) { return kvutPrintf(L"%s", why), RTREJ; };
  OdDbObjectId ids[] = {first.id, second.id};
  for (OdDbObjectId id : ids) {
    auto entity = open<OdDbEntity>(id);
    if (!entity || castTo<OdDbHelix>(entity.get()) || !entity->isPlanar()) return refuse(notPlanar);
    if (isFitted(*entity)) return refuse(fittedPolyline);
  }
  // A polyline takes in what it is joined to: only what it can hold.
  const auto fitsPolyline = [](const CorneredObject& object) {
    return object.isPolyline() || object.leg.part->type() == OdGeType::lineSeg;
  };
  if ((first.isPolyline() || second.isPolyline()) && !(fitsPolyline(first) && fitsPolyline(second))) {
    return refuse(formatText(texts().cannotJoin, lmutads::getAcdbCurveName(open<OdDbEntity>(first.id).get()),
                             lmutads::getAcdbCurveName(open<OdDbEntity>(second.id).get())));
  }
  OdGeVector3d normal;
  if (!planeOfCorner(first.leg, second.leg, ucsNormalVector(), normal)) return refuse(notCoplanar);
  Corner corner;
  OdString why;
  if (!makeCorner(first, second, sharp, normal, corner, why)) {
    refuse(why);
    kvedTerminalLsp();
    return RTREJ;
  }
  undoMark();
  const bool cuts = sharp || isTrimming();
  if (!corner.isSharp() && !(cuts && (first.isPolyline() || second.isPolyline())))
    addCurve(corner, first.id, second.id);
  return !cuts || joinAtCorner(first, second, corner) ? RTNORM : RTERROR;
}

// The new object has what both have in common, and else what is current.
void CKvTrimAngleCmd::addCurve(const Corner& corner, OdDbObjectId firstId, OdDbObjectId secondId) {
  auto curve = cornerCurve(corner);
  auto first = open<OdDbEntity>(firstId), second = open<OdDbEntity>(secondId);
  if (!curve || !first || !second) return;
  curve->setDatabaseDefaults();
  if (first->layerId() == second->layerId()) {
    curve->setLayer(first->layerId());
    if (first->linetypeId() == second->linetypeId()) curve->setLinetype(first->linetypeId());
    if (first->color() == second->color()) curve->setColor(first->color());
    curve->setLineWeight(second->lineWeight());
  } else {
    curve->setLineWeight(OdDb::kLnWtByLayer);
  }
  curve->setThickness(second->thickness());
  curve->setLinetypeScale(second->linetypeScale());
  lmutads::postToDb(std::move(curve));
}

// ---- One polyline ----

CKvTrimAngleCmd::Made CKvTrimAngleCmd::cutSegments(OdGiPolyline& shape, const CorneredObject& first,
                                                   const CorneredObject& second, bool sharp, bool inOrder,
                                                   Corner& corner, OdString& why) const {
  const Neighbours neighbours = neighboursOf(shape, first.segment, second.segment);
  if (neighbours == Neighbours::kNone) return why = neighboursOnly, Made::kNo;
  const bool isCorner = neighbours == Neighbours::kAdjacent;
  if (isCorner && isSmooth(shape, first.segment, second.segment)) return why = texts().wrongObject, Made::kNo;
  OdGeVector3d normal = shape.normal;
  if (normal.dotProduct(ucsNormalVector()) < 0) normal = -normal;
  if (!makeCorner(first, second, sharp, normal, corner, why)) return Made::kTooShort;
  if (!sharp && !isTrimming()) return Made::kYes;
  for (const CorneredObject* object : {&first, &second}) {  // an arc can't be led on to a corner that it has already
    const OdGePoint3d& end = corner.ends[object == &second].at;
    if (isCorner && !object->leg.isStraight() && !object->leg.part->isOn(end, OdGeTol(1e-6))) return Made::kTooShort;
  }
  if (cutCorner(shape, first.segment, second.segment, corner, inOrder)) return Made::kYes;
  return why = diverge, Made::kNo;
}

HostStatus CKvTrimAngleCmd::joinSegments(const CorneredObject& first, const CorneredObject& second, bool sharp) {
  if (first.segment == second.segment) return kvutPrintf(texts().itself), RTREJ;
  auto stored = open<OdDbCurve>(first.id, OdDb::kForWrite);
  auto* polyline = dynamic_cast<PlanarPolyline*>(stored.get());
  if (!polyline) return RTERROR;
  if (isFitted(*polyline)) return kvutPrintf(fittedPolyline), RTREJ;
  OdGiPolyline shape = polyline->shape();
  Corner corner;
  OdString why;
  if (cutSegments(shape, first, second, sharp, false, corner, why) != Made::kYes) return kvutPrintf(L"%s", why), RTREJ;
  undoMark();
  if (sharp || isTrimming()) return polyline->setShape(shape) == eOk ? RTNORM : RTERROR;
  stored.close();
  if (!corner.isSharp()) addCurve(corner, first.id, first.id);
  return RTNORM;
}

HostStatus CKvTrimAngleCmd::changePolyline() {
  Opened<OdDbCurve> stored;
  PlanarPolyline* polyline = nullptr;
  while (!polyline) {
    SelectedObject picked;
    const HostStatus status = pickOne(selectPolyline, picked);
    if (status != RTNORM) return status;
    stored = open<OdDbCurve>(picked.id, OdDb::kForWrite);
    polyline = dynamic_cast<PlanarPolyline*>(stored.get());
    if (!polyline) kvutPrintf(noPolyline);
  }
  int made = 0, tooShort = 0;
  const OdDbObjectId id = polyline->objectId();
  std::vector<Corner> loose;
  if (!isFitted(*polyline)) {
    undoMark();
    OdGiPolyline shape = polyline->shape();
    if (shape.closed && segmentOf(shape, 0).isArc()) {  // a rounded corner doesn't lie across the beginning
      std::rotate(shape.vertices.begin(), shape.vertices.begin() + 1, shape.vertices.end());
    }
    // They come from the end of the polyline: what lies behind a corner is done, and set aside so that it isn't moved
    // once more with each.
    std::vector<OdGiPolyline::Vertex> done;
    for (auto [first, second] : cornersOf(shape)) {
      const size_t needed = first < second ? size_t(second) + 2 : shape.vertices.size();
      for (; shape.vertices.size() > needed; shape.vertices.pop_back()) done.push_back(shape.vertices.back());
      CorneredObject before{id, legOf(shape, first, middleOf(shape, first)), first};
      CorneredObject behind{id, legOf(shape, second, middleOf(shape, second)), second};
      Corner corner;
      OdString why;
      const Made result = cutSegments(shape, before, behind, false, true, corner, why);
      made += result == Made::kYes;
      tooShort += result == Made::kTooShort;
      if (result == Made::kYes && !isTrimming() && !corner.isSharp()) loose.push_back(corner);
    }
    shape.vertices.insert(shape.vertices.end(), done.rbegin(), done.rend());
    if (isTrimming() && made && polyline->setShape(shape) != eOk) return RTERROR;
  }
  stored.close();
  for (const Corner& corner : loose) addCurve(corner, id, id);
  kvedPromptF(texts().polylineDone, made);
  if (tooShort) kvedPromptF(texts().polylineTooShort, tooShort);
  return RTNORM;
}
