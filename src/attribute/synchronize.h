// Attributes of references brought in line with the definitions in their block. What users typed stays.
#pragma once
#include <set>

#include "core/text.h"
#include "entities/drawing_context.h"

class OdDbAttribute;
class OdDbAttributeDefinition;
class OdDbBlockReference;

// The attribute takes over all of the definition but its value. Open for write.
void applyDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition,
                     const OdDbBlockReference& reference);
// As its definition is, unless the whole reference is annotative. Open for write.
void takeAnnotative(OdDbAttribute& attribute, bool isAnnotative);
// What the user may not see: it happens to all references of the drawing.
class AffectedValues {
 public:
  AffectedValues();
  std::vector<bool> whereShown(const OdDbAttribute& attribute) const;  // in each of the places
  void noteErased(const OdDbAttribute& attribute);
  void noteChanged(const OdDbAttribute& attribute, const std::vector<bool>& before);
  void tell() const;

 private:
  OdGiContextForDbDatabase pages_;
  struct Place {
    OdDbObjectId space;  // null: any
    OdDbObjectIdArray frozen;
  };
  std::vector<Place> places_{{}};             // sheets themselves, and the model through each viewport
  std::set<OdString> lost_, shown_, hidden_;  // tags
};
// Attributes without a definition of their tag go, missing ones come with their default. `inOrder`: they stand as the
// definitions do.
void synchronizeReferences(OdDbObjectId block, bool inOrder = false);
// The attributes of the reference in the order of these tags, the others behind them.
void reorderAttributes(const OdDbBlockReference& reference, const OdArray<OdString>& tags);

OdDbObjectIdArray referencesWithAttributes(OdDbObjectId block);  // also of what dynamic references show
