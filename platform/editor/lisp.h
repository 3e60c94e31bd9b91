// A small LISP interpreter for expressions at the command line: function calls with constants and quoted lists, setq
// and (command …). Modules define functions; variables belong to the document.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

class KvApDocument;

// Defines a function of the current document. When it is called, the module gets `code`.
bool kvedDefun(const OdString& name, int code);
bool kvedUndef(const OdString& name, int code);

// For use during a call: code and arguments of the function. The last kvedRet… sets the result; the default is nil.
int kvedGetFunCode();
const OdResBufList& kvedGetArgs();
void kvedRetNil();
void kvedRetT();
void kvedRetVoid();
void kvedRetInt(int value);
void kvedRetReal(double value);
void kvedRetStr(const OdString& value);
void kvedRetPoint(const OdGePoint3d& value);
void kvedRetName(OdDbObjectId id);

HostStatus kvedGetSym(const OdString& name, OdResBufList& value);  // RTERROR if the symbol is unbound
HostStatus kvedPutSym(const OdString& name, const OdResBufList& value);

// Calls the module's function with this code; set by the module loader.
extern void (*callLispFunction)(int code);

// Evaluates one or more expressions as a single undo step. Returns false after printing an error.
bool evaluateLisp(const OdString& text, OdResBufList& value, const OdString& step = L"LISP");
OdString lispText(const OdResBufList& value);  // prints a value as LISP text
