// The prompts of CHANGE for individual circles, blocks, texts and attribute definitions.
#pragma once
#include "core/result.h"
#include "entities/entity.h"

bool isChangedByQuestions(const OdDbEntity& entity);
// The object must be open for write; each answer is applied at once. `changePoint` (WCS), if given, replaces the first
// answer. Returns RTCAN after Esc.
HostStatus changeByQuestions(OdDbEntity& entity, const OdGePoint3d* changePoint);
