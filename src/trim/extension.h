// Open ends led on to the nearest edge in their direction. Worked out before anything changes, like a cut.
#pragma once
#include "trim/cut.h"

struct ExtendRecord {
  OdDbObjectId objectId;
  std::optional<OdGePoint3d> start, end;  // where they go
};

std::optional<ExtendRecord> planExtension(const SelectedObject& picked, const TrimEdges& edges, const EdgeRules& rules,
                                          const TellReason& tell);
void extendEnds(OdDbEntity& entity, const ExtendRecord& record);
bool applyExtension(const ExtendRecord& record);
bool isExtendable(OdDbObjectId id);
