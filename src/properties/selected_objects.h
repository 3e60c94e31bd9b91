// What the Properties palette knows of the selected objects, and how it changes them.
#pragma once
#include "editor/command_stack.h"
#include "objects/property_line.h"

struct SharedValue {
  CommonProperty property;
  PropertyValue value{};
  bool varies = false, editable = true;
};
constexpr int mostObjects = 30000;
// The properties that all of them have, with the value where they agree; none of more objects than that.
std::vector<SharedValue> sharedValues(const OdDbObjectIdArray& ids, const ChosenVertices& vertices = {});

// One undo step. What lies on locked layers stays as it is and is no longer selected; the user is told, as of objects
// that went to a hidden layer. False when no object took the values.
using PropertyChanges = std::vector<std::pair<CommonProperty, PropertyValue>>;
void tellRefused(bool bySome = false);
bool changeObjects(const OdDbObjectIdArray& ids, const PropertyChanges& changes);

// For dialogs that change the objects themselves: true when some lie on locked layers. They are no longer selected, and
// the user is told.
bool refuseLocked(const OdDbObjectIdArray& ids);
