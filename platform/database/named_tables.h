// The symbol tables by the names that files and lists have for them, and their records by name.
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
std::span<const NamedTable> namedTables();  // in the order of files: a table comes behind those that its records name

void addMissingTables(OdDbDatabase& database);
// Dictionaries like tables: of styles, sheets, groups and whatever else users name. Others hold keys of programs.
bool isLikeTable(const OdDbDictionary& dictionary);

// Null when there is none and none is to be made. It is made whatever letters the name has: files have any, and who
// asks a person looks at them first.
OdDbObjectId namedObject(OdDbDatabase& database, NameOf what, const OdString& name, bool createIfMissing);
// Every drawing has it: made when it is missing. Null without a drawing.
OdDbObjectId standardTextStyle(OdDbDatabase* drawing);
