// What the palette does to references, whatever they are.
#pragma once
#include "xref/reference_tree.h"

// After the command all that shows drawings; `too`: blocks that no longer are references. The rest stays as it is.
void drawReferencesAnew(std::vector<OdDbObjectId> too = {});
OdResult reloadReference(const XrefTreeNode& reference, bool quiet = false);
void reloadReferences(const std::vector<XrefTreeNode*>& references);
OdResult unloadReference(const XrefTreeNode& reference);
// Those that can go; of the others, which have instances on locked layers, the user is told.
std::vector<XrefTreeNode*> filterDetachableReferences(const std::vector<XrefTreeNode*>& references);
OdResult detachReference(const XrefTreeNode& reference);
OdResult bindReference(const XrefTreeNode& reference, bool insert);

OdResult setReferencePath(const XrefTreeNode& reference, const OdString& path);  // the same file under another path
// Another file, which has to be there and readable. eOnLockedLayer: it has the path, but isn't loaded anew.
OdResult changeReferencePath(const XrefTreeNode& reference, const OdString& path);
OdResult renameReference(const XrefTreeNode& reference, const OdString& name);  // eDuplicateKey when it is taken

// The command for that kind, in place of the one that waits. Without a file it asks for one.
void startAttachCommand(ReferenceKind kind, const OdString& path = {}, const OdString& name = {});
