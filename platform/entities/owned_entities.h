// The vertices of a polyline or the attributes of a block reference. While the owner is free they belong to it; when
// the owner is added to a drawing they go with it and get ids. Erased ones keep their place, so that undo finds it.
#pragma once
#include "entities/entity.h"

class OwnedEntities {
 public:
  OwnedEntities() = default;
  OwnedEntities(const OwnedEntities& source);             // free copies of the live ones
  OwnedEntities& operator=(const OwnedEntities& source);  // the same; parts of a stored owner keep their ids

  OdArray<OdDbEntity*> live() const;
  template <class T>
  OdArray<T*> as() const {
    OdArray<T*> all;
    for (OdDbEntity* part : live()) all.push_back(static_cast<T*>(part));
    return all;
  }

  // Null `after`: in first place. The id is null while the owner is free.
  OdDbObjectId insert(const OdDbEntity& owner, const OdDbEntity* after, std::unique_ptr<OdDbEntity> part);
  OdDbObjectId append(const OdDbEntity& owner, std::unique_ptr<OdDbEntity> part);
  // A part of a free owner comes back free; one of a stored owner is erased and the result is null.
  std::unique_ptr<OdDbEntity> remove(OdDbEntity* part);
  void clear();

 private:
  struct Part {
    OdDbObjectId id;                     // of a stored one
    std::unique_ptr<OdDbEntity> object;  // a free one
  };
  std::vector<Part> parts_;
};
