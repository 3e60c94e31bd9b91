// Files that aren't where a drawing names them are also found by their names alone: other files may have these. Users
// are told which ones stand in, as they may show, or send along, what they never chose.
#pragma once
#include <set>

#include "database/followed_files.h"

bool hasStandIn(OdDbObjectId id);  // a reference, a picture, a page or a text that names its file
std::set<OdString> standInsIn(const OdDbDatabase& drawing);          // for what it names, or a reference in it
std::set<OdString> standInsIn(const OdDbObjectIdArray& references);  // for what these name
void tellStandIns(const std::set<OdString>& files);
void tellFound(const std::vector<PathIn>& missing);  // until the drawing moved, or they came here
