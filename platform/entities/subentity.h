// Identifies a part (face, edge, vertex) of an object: the ids from the outermost container to the object itself, then
// the type and index of the part.
#pragma once
#include "database/id.h"

namespace OdDb {
enum SubentType { kNullSubentType = 0, kFaceSubentType = 1, kEdgeSubentType = 2, kVertexSubentType = 3 };
}

struct OdDbSubentId {
  OdDb::SubentType type = OdDb::kNullSubentType;
  int index = 0;
  bool operator==(const OdDbSubentId&) const = default;
};

struct OdDbFullSubentPath {
  static const OdDbFullSubentPath kNull;  // the whole object

  OdDbObjectIdArray objectIds;
  OdDbSubentId subentId;
  OdDbFullSubentPath() = default;
  OdDbFullSubentPath(OdDbObjectId id, OdDb::SubentType type, int index) : objectIds{id}, subentId{type, index} {}
  OdDbFullSubentPath(OdDbObjectIdArray ids, OdDbSubentId subent) : objectIds(std::move(ids)), subentId(subent) {}
  bool isNull() const { return objectIds.empty() && subentId.type == OdDb::kNullSubentType; }
  bool operator==(const OdDbFullSubentPath&) const = default;
};
