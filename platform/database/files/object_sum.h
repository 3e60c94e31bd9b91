// A sum of everything that an object stores, to notice whether it has changed.
#pragma once
#include <cstddef>

class OdDbObject;

size_t sumOf(const OdDbObject& object);
