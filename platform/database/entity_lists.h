// Objects as lists of groups, to be read and changed piece by piece: {-1 id} {0 type} {5 handle} … Angles are radians,
// references ids, except those that go by name: layer 8, linetype 6, text style 7, block 2.
#pragma once
#include <functional>

#include "core/resbuf.h"
#include "database/id.h"

class OdDbDxfFiler;
class OdDbObject;

OdResBuf idGroup(int group, OdDbObjectId id);
OdDbObjectId idOf(const OdResBuf& item);  // null for any other value

OdResBufList kvdbEntGet(OdDbObjectId id);  // empty when there is no such object
// With the extended data of these applications behind one group -3; "*" = all.
OdResBufList kvdbEntGetX(OdDbObjectId id, const std::vector<OdString>& applications = {L"*"});

// What a part of an object writes, as a list, and back.
OdResBufList groupsOf(OdDbDatabase* database, const std::function<void(OdDbDxfFiler&)>& write);
bool haveSameGroups(const OdDbObject& one, const OdDbObject& other);  // free ones: the others tell their owner, too
void readGroups(OdDbDatabase* database, const OdResBufList& groups, const std::function<void(OdDbDxfFiler&)>& read);

// A new entity in the current space, with the current layer, colour … for groups that are left out; or a new record of
// a table ("LAYER", "LTYPE" …). Entities with parts of their own (POLYLINE, INSERT with attributes) are refused.
HostStatus kvdbEntMake(const OdResBufList& groups, OdDbObjectId* made = nullptr);

// Live entities of the current space, in the order of being added. Null when there is none.
OdDbObjectId kvdbEntLast();
OdDbObjectId kvdbEntNext(OdDbObjectId after = {});  // null = the first

// Records of the working drawing's tables: "LAYER", "LTYPE", "STYLE", "BLOCK", "DIMSTYLE", "VIEW", "UCS", "VPORT",
// "APPID"; case ignored. Empty when there is none.
OdResBufList kvdbTblNext(std::wstring_view table, bool rewind = false);
OdResBufList kvdbTblSearch(std::wstring_view table, std::wstring_view name, bool nextGoesOnFromHere = false);
OdDbObjectId kvdbTblObjName(std::wstring_view table, std::wstring_view name);
