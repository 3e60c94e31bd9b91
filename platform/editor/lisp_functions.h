// Built-in functions of the LISP interpreter: + - * /, car cadr caddr, strcat, princ, progn, entlast.
#pragma once
#include "core/resbuf.h"

using LispArguments = std::vector<OdResBufList>;
using LispFunction = OdResBufList (*)(const LispArguments&);
LispFunction lispFunction(const OdString& name);  // null if there is no such function
struct LispError {
  OdString reason;
};
