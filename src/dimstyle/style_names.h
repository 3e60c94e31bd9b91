// Names for new styles.
#pragma once
#include <vector>

#include "core/text.h"

class OdDbDatabase;

enum class StyleKind { kDimension = 0, kMultileader = 1 };
// "Standard" → "Copy of Standard" → "Copy of (2) Standard", the first that the drawing doesn't have.
OdString makeUniqueStyleName(const OdString& name, StyleKind kind);
bool dimStyleExists(const OdString& name, const OdDbDatabase* database);  // also where it has but children
// In order; without the children, which hold what differs for one kind of dimension ("Standard$0").
std::vector<OdString> dimStyleNames(const OdDbDatabase* database);

// What a style is for. All but the first are children of another style, with what differs for one kind of dimension.
enum class DimStyleUse { kAll, kLinear, kAngular, kRadius, kDiameter, kOrdinate, kLeader };
DimStyleUse dimStyleUse(std::wstring_view name);
OdString childStyleName(const OdString& parent, DimStyleUse use);  // "Standard$0"
OdString parentStyleName(const OdString& name);                    // its own for one that is no child
OdString dimStyleUseName(DimStyleUse use);                         // "Linear"
OdString dimStyleLabel(const OdString& name);                      // "Standard: Linear"
