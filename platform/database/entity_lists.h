// Reads and changes objects as lists of groups, as LISP programs do: {-1 id} {0 type} {5 handle} … Angles are in
// radians. References are ids, except for layer 8, linetype 6, text style 7 and block 2, which are names.
#pragma once
#include <functional>

#include "core/resbuf.h"
#include "database/id.h"

class OdDbDxfFiler;
class OdDbObject;

OdResBuf idGroup(int group, OdDbObjectId id);
OdDbObjectId idOf(const OdResBuf& item);  // null if it isn't an id

OdResBufList kvdbEntGet(OdDbObjectId id);  // empty if there is no such object
// Includes the extended data of these applications after a single group -3; "*" for all.
OdResBufList kvdbEntGetX(OdDbObjectId id, const std::vector<OdString>& applications = {L"*"});

// Converts between a list and what a function writes to or reads from a filer.
OdResBufList groupsOf(OdDbDatabase* database, const std::function<void(OdDbDxfFiler&)>& write);
// Only for objects outside a drawing, as the groups of stored ones include the owner.
bool haveSameGroups(const OdDbObject& one, const OdDbObject& other);
void readGroups(OdDbDatabase* database, const OdResBufList& groups, const std::function<void(OdDbDxfFiler&)>& read);

// Creates an entity in the current space, or a symbol table record ("LAYER", "LTYPE" …). Groups that are left out get
// the current layer, colour and so on. Entities with subentities (POLYLINE, INSERT with attributes) are refused.
HostStatus kvdbEntMake(const OdResBufList& groups, OdDbObjectId* made = nullptr);

// Last and next entity of the current space, in the order of insertion, without erased ones. Null if there is none.
OdDbObjectId kvdbEntLast();
OdDbObjectId kvdbEntNext(OdDbObjectId after = {});  // null = the first

// Access to the symbol tables of the working drawing: "LAYER", "LTYPE", "STYLE", "BLOCK", "DIMSTYLE", "VIEW", "UCS",
// "VPORT", "APPID", case-insensitive. An empty list means that there is no such record.
OdResBufList kvdbTblNext(std::wstring_view table, bool rewind = false);
OdResBufList kvdbTblSearch(std::wstring_view table, std::wstring_view name, bool nextGoesOnFromHere = false);
OdDbObjectId kvdbTblObjName(std::wstring_view table, std::wstring_view name);
