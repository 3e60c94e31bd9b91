// Other programs store tables and table styles a second time, in objects in their extension dictionaries. Our objects
// hold all data themselves. The second form is read after a DXF file was opened and generated before one is written.
#pragma once
#include "database/proxy.h"

const ProxyContent* entryOf(const OdDbObject& owner, const wchar_t* key);  // null if there is none
void storeEntry(OdDbObject& owner, const wchar_t* key, const wchar_t* dxfName, const wchar_t* className,
                OdResBufList groups);
void eraseEntry(OdDbObject& owner, const wchar_t* key);

// The same, below the record ACAD_XREC_ROUNDTRIP.
const ProxyContent* contentsEntryOf(const OdDbObject& table);
// Table breaks from that record; empty if there are none.
OdResBufList breakGroupsOf(const OdDbObject& table);
void storeContents(OdDbObject& table, OdResBufList contents, int rows, int columns, const OdResBufList& breaks);
