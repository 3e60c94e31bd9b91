#include "ucs/ucs_listing.h"

#include "app/command_services.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/output.h"
#include "prompts/number_text.h"

OdDbObjectIdArray savedUcsIds() {
  OdDbObjectIdArray ids;
  const OdDbDatabase* database = curDatabase();
  const auto table = database ? database->getUCSTable() : Opened<OdDbUCSTable>();
  if (!table) return ids;
  for (OdDbObjectId id : table->newIterator()) ids.append(id);
  return ids;
}

void printUcsRecord(const wchar_t* pattern, const OdDbUCSTableRecord& record) {
  const OdGeVector3d x = record.xAxis(), y = record.yAxis();
  std::vector<OdString> texts;
  const auto add = [&](double px, double py, double pz) {
    for (double value : {px, py, pz}) texts.push_back(distanceToString(value));
  };
  const OdGePoint3d origin = kvdbWcs2Ucs(record.origin());
  add(origin.x, origin.y, origin.z);
  for (const OdGeVector3d& axis : {x, y, x.crossProduct(y)}) {
    const OdGeVector3d shown = kvdbWcs2Ucs(axis).normal();
    add(shown.x, shown.y, shown.z);
  }
  kvutPrintf(pattern, record.getName(), texts[0], texts[1], texts[2], texts[3], texts[4], texts[5], texts[6], texts[7],
             texts[8], texts[9], texts[10], texts[11]);
}
