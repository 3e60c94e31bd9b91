// Finds the part of a block with the same name as a part of another block. When objects are copied from another
// drawing and use an existing block there, data for a part has to refer to the equivalent part, such as the attribute
// with a balloon's number.
#pragma once
#include "core/text.h"

class OdDbObject;

// The tag of an attribute definition; empty for other objects. Set by the blocks library.
extern OdString (*nameInBlock)(const OdDbObject& part);
