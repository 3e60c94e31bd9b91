// LISP functions provided by this module.
#pragma once
#include "core/resbuf.h"

// Signature of a function registered with REGISTER. It returns its value with kvedRet….
using LispHandler = HostStatus(const OdResBufList& arguments);

void lispDefunTable();  // defines the functions in the current document
void lispUndefTable();
HostStatus lispInvokeFunction();  // RTERROR if the requested function code is unknown
