// State of entities before the running command. Dependent objects (associative arrays, text along a curve) use it to
// find out how the object that they follow has changed.
#pragma once
#include <memory>

#include "entities/entity.h"

// A copy of the entity as it was before the command; null if it hasn't changed. Polylines include their old vertices,
// which are database objects of their own.
std::unique_ptr<OdDbEntity> beforeCommand(OdDbObjectId id);

// Bounding box before the command, projected onto the plane with this normal (z = 0). Invalid if the entity has none.
OdGeExtents3d placeBeforeCommand(const OdDbEntity& entity, const OdGeVector3d& normal);

// Whether the follower was near enough to the followed object before the command: no farther away than its own size.
// Otherwise the user wouldn't notice that it changes. `place` is the bounding box of the relevant part of the follower,
// in the follower's plane; by default that of the whole follower.
bool mayFollow(const OdDbEntity& follower, const OdDbEntity& followed, OdGeExtents3d place = {});
