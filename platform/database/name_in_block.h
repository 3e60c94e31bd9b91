// Copies from another drawing use a block that is here already instead of their own. What they keep for a part of it,
// as a balloon does for the attribute that shows its number, then goes to the part of the same name.
#pragma once
#include "core/text.h"

class OdDbObject;

// The tag of an attribute definition; empty for other objects.
extern OdString (*nameInBlock)(const OdDbObject& part);
