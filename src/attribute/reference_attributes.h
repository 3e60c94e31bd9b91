// Creates the attributes of block references from the definitions in their block, and asks for their values.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbAttribute;
class OdDbAttributeDefinition;
class OdDbBlockReference;

// Definitions that aren't constant. They correspond to the attributes of a new reference, in the same order.
OdDbObjectIdArray collectPromptedAttributeDefinitionIds(OdDbObjectId block);
OdDbObjectIdArray getBlockRefAttributeIds(const OdDbBlockReference& reference);
// Removes the first definition with this tag from the list and returns it. Returns null if there is none left.
OdDbObjectId takeDefinition(OdDbObjectIdArray& definitions, const OdString& tag);
bool hasAttributeDefinition(OdDbObjectId block);
// Whether INSERT would have to ask for values: true if one of the objects, or an object in one of the blocks, is an
// attribute definition that is neither constant nor preset.
bool hasPromptedAttributeDefinitions(const OdDbObjectIdArray& ids);

// Copies everything but the value from the definition. Scales the attribute to the current annotation scale if its
// definition is annotative.
void fitToDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition,
                     const OdDbBlockReference& reference, const OdString& value);
// Adds the annotation scales of the definition and the current one. The attribute must be in the drawing.
void takeScalesOfDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition);

// Adds attributes with default values. The reference has none yet; it is open for write or not yet in the drawing.
void createAttributesFromDefinitions(OdDbBlockReference& reference);
// Copies annotation scales and fields from the definitions, and evaluates the fields for this reference. It must be in
// the drawing, with attributes in the order of the definitions.
void completeAttributes(const OdDbBlockReference& reference);
void takeFieldOfDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition);
// Asks for the values at the command line. Returns false after Esc; values entered before are kept.
bool askAttributeValues(OdDbBlockReference& reference);
