// The functions that the module adds to LISP.
#pragma once
#include "core/resbuf.h"

// What an area announces: it gets the arguments and sets the value with kvedRet….
using LispHandler = HostStatus(const OdResBufList& arguments);

void lispDefunTable();  // in the current document
void lispUndefTable();
HostStatus lispInvokeFunction();  // RTERROR when the code that the host calls is none of ours
