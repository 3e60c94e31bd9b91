// Tells other modules about operations on external references.
#pragma once
#include "database/reactors.h"

// Register it with odedEditor()->addReactor().
class XrefEventReactor : public OdEditorReactor {
 public:
  // A reference is about to be reloaded, unloaded, detached, bound or changed, or was attached. `activity` is 0.
  virtual void xrefSubcommandBindItem(OdDbDatabase* drawing, int activity, OdDbObjectId block) = 0;
  // An unloaded reference is attached again, from the file at `path`.
  virtual void beginRestore(OdDbDatabase* /*drawing*/, const OdString& /*path*/) {}
  virtual void endRestore(OdDbDatabase* /*drawing*/) {}  // whether it could be loaded or not
};

void fireXrefBindItem(OdDbDatabase* drawing, OdDbObjectId block);
void fireBeginRestore(OdDbDatabase* drawing, const OdString& path);
void fireEndRestore(OdDbDatabase* drawing);
