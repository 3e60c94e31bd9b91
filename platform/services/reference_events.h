// Tells other modules about operations on external references.
#pragma once
#include "database/reactors.h"

// Register it with odedEditor()->addReactor().
class XrefEventReactor : public OdEditorReactor {
 public:
  // A reference is about to be reloaded, unloaded, detached, bound or changed, or was attached. `activity` is 0.
  virtual void xrefSubcommandBindItem(OdDbDatabase* drawing, int activity, OdDbObjectId block) = 0;
};

void fireXrefBindItem(OdDbDatabase* drawing, OdDbObjectId block);
