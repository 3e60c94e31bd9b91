// The symbol tables by their DXF names, and lookup of their records.
#pragma once
#include <span>

#include "database/filer.h"

class OdDbDictionary;

struct NamedTable {
  NameOf what;
  const char* name;
  OdRxClass* (*type)();
  OdDbObjectId (OdDbDatabase::*id)() const;
};
std::span<const NamedTable> namedTables();  // in the order of files: each table follows those that its records refer to

void addMissingTables(OdDbDatabase& database);
// Whether the dictionary's keys are names chosen by users, as for styles, layouts and groups, and therefore follow the
// rules of symbol tables. Other dictionaries have keys chosen by programs.
bool isLikeTable(const OdDbDictionary& dictionary);

// Finds a record by name. Null if it doesn't exist and createIfMissing is false. The name isn't validated, since files
// may contain any characters; validate user input before.
OdDbObjectId namedObject(OdDbDatabase& database, NameOf what, const OdString& name, bool createIfMissing);
// The text style "Standard", which is created if it is missing. Null without a drawing.
OdDbObjectId standardTextStyle(OdDbDatabase* drawing);
