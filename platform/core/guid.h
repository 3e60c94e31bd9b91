// Globally unique identifiers.
#pragma once
#include "core/text.h"

OdString newGuid();  // "{6F9619FF-8B86-D011-B42D-00CF4FC964FF}"
