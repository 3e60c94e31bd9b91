// Names for new styles.
#pragma once
#include "core/text.h"

class OdDbDatabase;

enum class StyleKind { kDimension = 0, kMultileader = 1 };
// "Standard" → "Copy of Standard" → "Copy of (2) Standard", the first that the drawing doesn't have.
OdString makeUniqueStyleName(const OdString& name, StyleKind kind);
bool dimStyleExists(const OdString& name, const OdDbDatabase* database);
