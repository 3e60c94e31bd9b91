// Extends open ends to the nearest edge in their direction. Like cut.h, first determines the result without changing
// anything.
#pragma once
#include "trim/cut.h"

struct ExtendRecord {
  OdDbObjectId objectId;
  std::optional<OdGePoint3d> start, end;  // new end points
};

std::optional<ExtendRecord> planExtension(const SelectedObject& picked, const TrimEdges& edges, const EdgeRules& rules,
                                          const ReportReason& report);
void extendEnds(OdDbEntity& entity, const ExtendRecord& record);
bool applyExtension(const ExtendRecord& record);
bool isExtendable(OdDbObjectId id);
