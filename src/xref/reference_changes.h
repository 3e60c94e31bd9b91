// Operations of the palette on references of all types.
#pragma once
#include "xref/reference_tree.h"

// Redraws all external drawings at the end of the command, and the blocks `too`, which aren't references any more.
// Other objects aren't redrawn.
void redrawReferences(std::vector<OdDbObjectId> too = {});
OdResult reloadReference(const XrefTreeNode& reference, bool quiet = false);
void reloadReferences(const std::vector<XrefTreeNode*>& references);
OdResult unloadReference(const XrefTreeNode& reference);
// Returns the references that can be detached. Reports the others, which have instances on locked layers.
std::vector<XrefTreeNode*> filterDetachableReferences(const std::vector<XrefTreeNode*>& references);
OdResult detachReference(const XrefTreeNode& reference);
OdResult bindReference(const XrefTreeNode& reference, bool insert);

// Changes only the stored path; the file is the same.
OdResult setReferencePath(const XrefTreeNode& reference, const OdString& path);
// Loads another file, which must exist and be readable. eOnLockedLayer: the path was changed, but the file couldn't be
// loaded.
OdResult changeReferencePath(const XrefTreeNode& reference, const OdString& path);
OdResult renameReference(const XrefTreeNode& reference, const OdString& name);  // eDuplicateKey if the name is taken

// Starts the attach command for this type, replacing the running command. Without a path, the command prompts for a
// file.
void startAttachCommand(ReferenceKind kind, const OdString& path = {}, const OdString& name = {});
