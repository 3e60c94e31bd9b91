// Hash of everything that an object stores, to detect changes.
#pragma once
#include <cstddef>

class OdDbObject;

size_t hashOf(const OdDbObject& object);
