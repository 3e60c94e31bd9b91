// Transforms entities of any class.
#pragma once

class OdDbEntity;
class OdGeMatrix3d;

// Also applies non-uniform scaling. Entities that can't represent the result are replaced by another class, proxies by
// a block reference. The id remains valid, but the entity may have been replaced.
bool transformOrReplace(OdDbEntity& entity, const OdGeMatrix3d& transform);
