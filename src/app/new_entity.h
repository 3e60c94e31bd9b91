// Creates an entity with the current properties: layer, colour, linetype etc., the UCS normal and the current
// thickness.
//
//   auto line = newEntity<OdDbLine>(start, end);
//   appendEntityToCurrentSpace(std::move(line));
#pragma once
#include "core/variables.h"
#include "editor/coordinates.h"

template <class T, class... A>
std::unique_ptr<T> newEntity(A&&... arguments) {
  auto entity = std::make_unique<T>(std::forward<A>(arguments)...);
  entity->setDatabaseDefaults();
  if constexpr (requires { entity->setNormal(OdGeVector3d()); }) entity->setNormal(ucsNormalVector());
  if constexpr (requires { entity->setThickness(0.0); }) entity->setThickness(realVariable(L"THICKNESS"));
  return entity;
}
