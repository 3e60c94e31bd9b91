#include "services/reference_events.h"

template <class Call>
static void notifyOfReferences(Call&& call) {
  odedEditor()->notify([&](OdEditorReactor& reactor) {
    if (auto* events = dynamic_cast<XrefEventReactor*>(&reactor)) call(*events);
  });
}

void fireXrefBindItem(OdDbDatabase* drawing, OdDbObjectId block) {
  notifyOfReferences([&](XrefEventReactor& events) { events.xrefSubcommandBindItem(drawing, 0, block); });
}
void fireBeginRestore(OdDbDatabase* drawing, const OdString& path) {
  notifyOfReferences([&](XrefEventReactor& events) { events.beginRestore(drawing, path); });
}
void fireEndRestore(OdDbDatabase* drawing) {
  notifyOfReferences([&](XrefEventReactor& events) { events.endRestore(drawing); });
}
