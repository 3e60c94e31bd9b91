// What text styles may be called and hold, and how their values read. The dialog and the command line share it.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

class OdDbTextStyleTableRecord;

bool hasOnlyValidStyleNameChars(const OdString& name);
// Brings a typed name into the form that EXTNAMES asks for. False: it can't be one.
bool normalizeStyleName(OdString& name);
OdDbObjectId findTextStyleId(const OdString& name);
inline bool textStyleExists(const OdString& name) { return !findTextStyleId(name).isNull(); }

OdString formatRealValue(double value);      // decimal, with all zeros
OdString formatDistanceValue(double value);  // large ones in scientific form
OdString formatAngleValue(double angle);
OdString formatObliqueAngle(double angle);  // -10 for 350; empty out of range
bool isObliqueAngleInRange(double angle);   // within 85 degrees of upright

bool isAnnotativeStyle(const OdDbTextStyleTableRecord& style);
bool hasPaperOrientation(const OdDbTextStyleTableRecord& style);
void setStyleAnnotative(OdDbTextStyleTableRecord& style, bool annotative, bool followsPaper);
// The character set of a typeface stays with it.
void setStyleTypeface(OdDbTextStyleTableRecord& style, const OdString& typeface, bool bold, bool italic);
void setStyleHeight(OdDbTextStyleTableRecord& style, double height);
