#include "database/field_guard.h"

#include "database/object_access.h"

// Without an extension dictionary an object has no fields.
FieldGuard::FieldGuard(OdDbObject& object)
    : object_(object), dictionary_(std::exchange(ObjectAccess::extras(object).links.dictionary, {})) {}
FieldGuard::~FieldGuard() { ObjectAccess::extras(object_).links.dictionary = dictionary_; }
