// Updates the attributes of block references to match the definitions in their block. Keeps the values.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbAttribute;
class OdDbAttributeDefinition;
class OdDbBlockReference;

// Copies everything but the value from the definition. The attribute must be open for write.
void applyDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition,
                     const OdDbBlockReference& reference);
// Makes the attribute annotative or not, unless the whole reference is annotative. It must be open for write.
void takeAnnotative(OdDbAttribute& attribute, bool isAnnotative);
// Removes attributes without a definition and adds missing ones with their default value. `inOrder` also sorts them in
// the order of the definitions.
void synchronizeReferences(OdDbObjectId block, bool inOrder = false);
// Sorts the attributes in the order of these tags, followed by the others.
void reorderAttributes(const OdDbBlockReference& reference, const OdArray<OdString>& tags);

OdDbObjectIdArray referencesWithAttributes(OdDbObjectId block);  // includes modified references of a dynamic block
