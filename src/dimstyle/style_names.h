// Names of dimension and multileader styles.
#pragma once
#include <vector>

#include "core/text.h"

class OdDbDatabase;

enum class StyleKind { kDimension = 0, kMultileader = 1 };
// Returns the name if it's unused, otherwise "Copy of Standard", "Copy of (2) Standard" and so on.
OdString makeUniqueStyleName(const OdString& name, StyleKind kind);
bool dimStyleExists(const OdString& name, const OdDbDatabase* database);  // also true if only its child styles exist
// Sorted. Doesn't include child styles such as "Standard$0".
std::vector<OdString> dimStyleNames(const OdDbDatabase* database);

// Type of dimension that a style applies to. All but kAll are child styles, which contain different settings for one
// type.
enum class DimStyleUse { kAll, kLinear, kAngular, kRadius, kDiameter, kOrdinate, kLeader };
DimStyleUse dimStyleUse(std::wstring_view name);
OdString childStyleName(const OdString& parent, DimStyleUse use);  // "Standard$0"
OdString parentStyleName(const OdString& name);                    // returns the name itself if it isn't a child style
OdString dimStyleUseName(DimStyleUse use);                         // "Linear"
OdString dimStyleLabel(const OdString& name);                      // "Standard: Linear"
