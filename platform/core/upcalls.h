// Functions of later folders that the core needs. It can't include their headers.
#pragma once
class OdDbDatabase;
struct OdResBuf;

// ---- database ----

OdDbDatabase* workingDatabase();
// Header variables of the working database. False if there is no working database or no such variable.
bool readHeaderVariable(const wchar_t* name, OdResBuf& value);
bool writeHeaderVariable(const wchar_t* name, const OdResBuf& value);

// ---- editor ----

// Notify the editor's reactors of variables that aren't in the header; the database does so for header variables. Names
// are in upper case.
void variableWillChange(const wchar_t* name);
void variableChanged(const wchar_t* name, bool ok);
// Whether the current layout's paper is measured in millimetres; false in model space.
bool isLayoutInMillimetres();
