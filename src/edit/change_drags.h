// What CHANGE asks for each circle, block, text and attribute definition.
#pragma once
#include "core/result.h"
#include "entities/entity.h"

bool isChangedByQuestions(const OdDbEntity& entity);
// The object is open for write; each answer is written at once. A change point, WCS, stands for the first answer.
// RTCAN on Esc.
HostStatus changeByQuestions(OdDbEntity& entity, const OdGePoint3d* changePoint);
