// Reads and changes properties of all selected objects for the Properties palette.
#pragma once
#include "editor/command_stack.h"
#include "objects/property_line.h"

struct SharedValue {
  CommonProperty property;
  PropertyValue value{};
  bool varies = false, editable = true;
};
constexpr int mostObjects = 30000;
// Returns the properties that all objects have in common. Returns none if there are more than `mostObjects`.
std::vector<SharedValue> sharedValues(const OdDbObjectIdArray& ids, const ChosenVertices& vertices = {});

// Changes the objects in one undo step. Skips objects on locked layers and deselects them, as well as objects that were
// moved to a hidden layer, and shows a message. Returns false if nothing changed.
using PropertyChanges = std::vector<std::pair<CommonProperty, PropertyValue>>;
void reportRefusal(bool bySome = false);
bool changeObjects(const OdDbObjectIdArray& ids, const PropertyChanges& changes);

// For dialogs that change the objects themselves. If some objects are on locked layers, deselects them, shows a message
// and returns true.
bool refuseLocked(const OdDbObjectIdArray& ids);
