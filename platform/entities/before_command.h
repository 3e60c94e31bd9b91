// For objects that follow others: how these were before the command.
#pragma once
#include <memory>

#include "entities/entity.h"

// Null: it hasn't changed. Old polylines are complete, though their vertices are objects themselves.
std::unique_ptr<OdDbEntity> beforeCommand(OdDbObjectId id);

// The box in a plane, at height 0. Invalid: it has none.
OdGeExtents3d placeBeforeCommand(const OdDbEntity& entity, const OdGeVector3d& normal);

// What follows an object lies beside it, at most as far away as it is large: elsewhere nobody would see what changes.
// `place` is the box of a part in the plane of the follower, as it was before the command.
bool mayFollow(const OdDbEntity& follower, const OdDbEntity& followed, OdGeExtents3d place = {});
