// Creates an entity with the current properties: layer, colour, linetype etc., the UCS normal and the current
// thickness.
//
//   auto line = newEntity<OdDbLine>(start, end);
//   appendEntityToCurrentSpace(std::move(line));
//
// Entities of another drawing and those that other functions have created (regions, copies, previews) get the
// properties by setDatabaseDefaults().
#pragma once
#include "core/variables.h"
#include "editor/coordinates.h"

template <class T, class... A>
std::unique_ptr<T> newEntity(A&&... arguments) {
  auto entity = std::make_unique<T>(std::forward<A>(arguments)...);
  entity->setDatabaseDefaults();
  entity->setNormal(ucsNormalVector());
  entity->setThickness(realVariable(L"THICKNESS"));
  return entity;
}
