#include "edit/drawn_mark.h"

#include "database/symbol_tables.h"
#include "editor/document.h"
#include "entities/entity.h"

constexpr wchar_t application[] = L"SOLDRAW";

void markAsDrawn(OdDbEntity& entity) {
  registerApplication(curDatabase(), application);
  entity.setXData({{1001, application}, {1000, L"DRAWN"}});
}

bool isMarkedAsDrawn(const OdDbEntity& entity) { return !entity.xData(application).empty(); }

void forgetDrawnMark(OdDbEntity& entity) {
  if (isMarkedAsDrawn(entity)) entity.setXData({{1001, application}});
}
