// Rules for names and values of text styles, shared by the dialog and the command line.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

class OdDbTextStyleTableRecord;

bool hasOnlyValidStyleNameChars(const OdString& name);
// Converts a typed name as EXTNAMES requires. Returns false if it is invalid.
bool normalizeStyleName(OdString& name);
OdDbObjectId findTextStyleId(const OdString& name);
inline bool textStyleExists(const OdString& name) { return !findTextStyleId(name).isNull(); }

OdString formatRealValue(double value);      // decimal, with trailing zeros
OdString formatDistanceValue(double value);  // large values in scientific notation
OdString formatAngleValue(double angle);
OdString formatObliqueAngle(double angle);  // such as -10 for 350; empty if out of range
bool isObliqueAngleInRange(double angle);   // up to 85 degrees in both directions

bool isAnnotativeStyle(const OdDbTextStyleTableRecord& style);
bool hasPaperOrientation(const OdDbTextStyleTableRecord& style);
void setStyleAnnotative(OdDbTextStyleTableRecord& style, bool annotative, bool followsPaper);
// Keeps the character set of the typeface.
void setStyleTypeface(OdDbTextStyleTableRecord& style, const OdString& typeface, bool bold, bool italic);
void setStyleHeight(OdDbTextStyleTableRecord& style, double height);
