#include "prompts/last_point.h"

#include "app/variable_store.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/point_tracking.h"
#include "editor/selection_set.h"

namespace {
constexpr wchar_t pointName[] = L"LAST_ENTITY_POINT";
constexpr wchar_t directionName[] = L"LAST_ENTITY_DIR";
constexpr wchar_t typeName[] = L"LAST_ENTITY_TYPE";
}  // namespace

void setLastEntityPoint(const OdGePoint3d& end, const OdGeVector3d& direction, LastDrawn type, bool setVariables) {
  KvGlobalVarManager& store = KvGlobalVarManager::instance();
  for (const wchar_t* name : {pointName, directionName, typeName})
    store.registerVar(KvGlobalVarManager::kPerDocument, name);
  store.setPoint(pointName, end);
  store.setVector(directionName, direction);
  store.setShort(typeName, int(type));
  storeLastSegment(end, direction);
  if (!setVariables) return;
  lmutads::setVar(L"LASTPOINT", kvdbWcs2Ucs(end));
  double angle = ucsXDir().angleTo(direction, ucsNormalVector());
  if (angle > OdaPI) angle -= Oda2PI;
  lmutads::setVar(L"LASTANGLE", angle, true);
}

HostStatus getLastEntityPoint(OdGePoint3d& end, OdGeVector3d& direction, LastDrawn& type) {
  const KvGlobalVarManager& store = KvGlobalVarManager::instance();
  int kind = 0;
  if (store.getPoint(pointName, end) || store.getVector(directionName, direction) || store.getShort(typeName, kind)) {
    return RTNONE;
  }
  type = kind ? LastDrawn::kArc : LastDrawn::kLine;
  lmutads::setVar(L"LASTPOINT", kvdbWcs2Ucs(end));
  return RTNORM;
}

void setLastPointFromPick(const SelectionSet& selection) {
  if (!selection.isEmpty() && selection[0].by == SelectedBy::kPick) {
    lmutads::setVar(L"LASTPOINT", kvdbWcs2Ucs(selection[0].point));
  }
}
