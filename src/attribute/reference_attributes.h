// The attributes of block references: made from the definitions in their block, and given their values.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbAttribute;
class OdDbAttributeDefinition;
class OdDbBlockReference;

// Those that stay the same in all references have no attribute. The others correspond to the attributes, in order.
OdDbObjectIdArray collectPromptedAttributeDefinitionIds(OdDbObjectId block);
OdDbObjectIdArray getBlockRefAttributeIds(const OdDbBlockReference& reference);
// That an attribute belongs to: of several with one tag the first that is left. Null: the block has none any more.
OdDbObjectId takeDefinition(OdDbObjectIdArray& definitions, const OdString& tag);
bool hasAttributeDefinition(OdDbObjectId block);
// Whether values have to be asked for: an attribute definition among the objects, or in the blocks among them, is
// neither constant nor preset.
bool hasPromptedAttributeDefinitions(const OdDbObjectIdArray& ids);

// All but the value comes from the definition. One of an annotative definition is as large as the scale at work wants
// it.
void fitToDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition,
                     const OdDbBlockReference& reference, const OdString& value);
// It has the scales of its definition, and the one at work. Stored already.
void takeScalesOfDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition);

// With the texts of their definitions. The reference is free or open for write, and has none yet.
void createAttributesFromDefinitions(OdDbBlockReference& reference);
// The scales and the fields of the definitions, worked out for this reference. It is in the drawing, its attributes
// correspond.
void completeAttributes(const OdDbBlockReference& reference);
void takeFieldOfDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition);
// Asks for the values at the command line. False after Esc: what was answered stays.
bool askAttributeValues(OdDbBlockReference& reference);
