// New objects as the user has set them up: layer, colour and the rest of the current properties, the plane of the UCS,
// the current thickness.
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
