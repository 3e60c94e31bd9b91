// Expressions at the command line: calls with constants and quoted lists, setq and (command …). Functions come from
// modules; variables belong to the document.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

class KvApDocument;

// Defines a function of the current document. The module is called with the code.
bool kvedDefun(const OdString& name, int code);
bool kvedUndef(const OdString& name, int code);

// During a call: what is called and with what; the last kvedRet… is its value, none is nil.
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

HostStatus kvedGetSym(const OdString& name, OdResBufList& value);  // RTERROR when it is unbound
HostStatus kvedPutSym(const OdString& name, const OdResBufList& value);

// Tells the module to run the function with this code; set by whoever loads modules.
extern void (*callLispFunction)(int code);

// Evaluates one expression or several, for undo one step of this name; false after printing what is wrong.
bool evaluateLisp(const OdString& text, OdResBufList& value, const OdString& step = L"LISP");
OdString lispText(const OdResBufList& value);  // as the command line shows a value
