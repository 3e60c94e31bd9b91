// Attributes of references brought in line with the definitions in their block. What users typed stays.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbAttribute;
class OdDbAttributeDefinition;
class OdDbBlockReference;

// The attribute takes over all of the definition but its value. Open for write.
void applyDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition,
                     const OdDbBlockReference& reference);
// As its definition is, unless the whole reference is annotative. Open for write.
void takeAnnotative(OdDbAttribute& attribute, bool isAnnotative);
// Attributes without a definition of their tag go, missing ones come with their default. `inOrder`: they stand as the
// definitions do.
void synchronizeReferences(OdDbObjectId block, bool inOrder = false);
// The attributes of the reference in the order of these tags, the others behind them.
void reorderAttributes(const OdDbBlockReference& reference, const OdArray<OdString>& tags);

OdDbObjectIdArray referencesWithAttributes(OdDbObjectId block);  // also of what dynamic references show
