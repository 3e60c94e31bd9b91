// Manages external references by name, for commands and palettes. A null drawing means the current one. Unless `quiet`
// is set, loading prints its result, and binding prints why it failed. The caller regenerates the drawing afterwards.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbXrefGraph;

OdResult kvdbAttachXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block);
OdResult kvdbOverlayXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block);
// Block name for a reference to this file: that of its reference in the current drawing, else a new one based on the
// file name.
OdString kvedXrefCreateBlockname(const OdString& path);

OdResult kvedXrefBind(const OdString& name, bool insertStyle, bool quiet = false, OdDbDatabase* drawing = nullptr);
OdResult kvedXrefDetach(const OdString& name, bool quiet = false, OdDbDatabase* drawing = nullptr);
void printNotDetached(const OdString& name, OdResult why);  // prints the reason; nothing if it was detached
OdResult kvedXrefUnload(const OdString& name, bool quiet = false, OdDbDatabase* drawing = nullptr);
OdResult kvedXrefReload(const OdString& name, bool quiet = false, OdDbDatabase* drawing = nullptr);
OdResult kvdbReloadXrefs(OdDbDatabase* drawing, const OdDbObjectIdArray& blocks, bool quiet = false);
void printMissingReferences(const OdDbDatabase& drawing, const std::vector<OdDbObjectId>& known = {});
// Binds single layers, styles, blocks and other symbols of references.
OdResult kvdbXBindXrefs(OdDbDatabase* drawing, const OdDbObjectIdArray& symbols, bool insertStyle = false,
                        bool quiet = true);

OdResult kvdbGetHostDwgXrefGraph(OdDbDatabase* drawing, OdDbXrefGraph& graph, bool includeGhosts = true);
// Finds the references whose files have changed since they were loaded. Returns false if that can't be determined.
bool kvdbGetXrefNeedReloadList(OdDbDatabase* drawing, OdDbObjectIdArray& blocks);
void printOutdatedReferences(const OdDbObjectIdArray& blocks);
