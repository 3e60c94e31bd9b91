// External references by name, for commands and palettes. A null drawing means the current one. Loading tells how it
// went unless it is to be quiet, binding why it can't be done. Whoever calls regenerates afterwards.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbXrefGraph;

OdResult kvdbAttachXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block);
OdResult kvdbOverlayXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block);
// From the name of the file: that of its reference in the current drawing, else one that no block has.
OdString kvedXrefCreateBlockname(const OdString& path);

OdResult kvedXrefBind(const OdString& name, bool insertStyle, bool quiet = false, OdDbDatabase* drawing = nullptr);
OdResult kvedXrefDetach(const OdString& name, bool quiet = false, OdDbDatabase* drawing = nullptr);
void tellNotDetached(const OdString& name, OdResult why);  // nothing when it is gone
OdResult kvedXrefUnload(const OdString& name, bool quiet = false, OdDbDatabase* drawing = nullptr);
OdResult kvedXrefReload(const OdString& name, bool quiet = false, OdDbDatabase* drawing = nullptr);
OdResult kvdbReloadXrefs(OdDbDatabase* drawing, const OdDbObjectIdArray& blocks, bool quiet = false);
void tellMissingReferences(const OdDbDatabase& drawing, const std::vector<OdDbObjectId>& known = {});
// Single layers, styles, blocks … of references become the drawing's own.
OdResult kvdbXBindXrefs(OdDbDatabase* drawing, const OdDbObjectIdArray& symbols, bool insertStyle = false,
                        bool quiet = true);

OdResult kvdbGetHostDwgXrefGraph(OdDbDatabase* drawing, OdDbXrefGraph& graph, bool includeGhosts = true);
// The references whose files were written since they were loaded. False when that can't be told.
bool kvdbGetXrefNeedReloadList(OdDbDatabase* drawing, OdDbObjectIdArray& blocks);
// Their names, unless the user wants no notice of them (XREFNOTIFY 0), and the line that tells these.
OdString outdatedReferences(OdDbDatabase& drawing);
void tellOutdated(const OdString& names);

