// Walks through what a block holds.
#pragma once
#include <functional>

#include "entities/entity.h"

// Back to front; blocks within blocks that would come round to one that is being walked are left out.
void forEachInBlock(OdDbObjectId block, const std::function<void(const OdDbEntity&)>& visit);
