// Tables and their styles as other programs keep them a second time: in objects of their extension dictionaries. Ours
// hold everything themselves; these are read after opening a DXF file and made before writing one.
#pragma once
#include "database/proxy.h"

const ProxyContent* entryOf(const OdDbObject& owner, const wchar_t* key);  // null when there is none
void storeEntry(OdDbObject& owner, const wchar_t* key, const wchar_t* dxfName, const wchar_t* className,
                OdResBufList groups);
void eraseEntry(OdDbObject& owner, const wchar_t* key);

// The same below the record ACAD_XREC_ROUNDTRIP.
const ProxyContent* contentsEntryOf(const OdDbObject& table);
// What the record says of breaks; empty: there are none.
OdResBufList breakGroupsOf(const OdDbObject& table);
void storeContents(OdDbObject& table, OdResBufList contents, int rows, int columns, const OdResBufList& breaks);
