// The functions that expressions know without a module: + - * /, car cadr caddr, strcat, princ, progn, entlast.
#pragma once
#include "core/resbuf.h"

using LispArguments = std::vector<OdResBufList>;
using LispFunction = OdResBufList (*)(const LispArguments&);
LispFunction lispFunction(const OdString& name);  // null when there is none
struct LispError {
  OdString reason;
};
