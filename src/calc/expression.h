// How an expression of the calculator is read and worked out.
#pragma once
#include "calc/function.h"

using CalVariables = std::map<OdString, OdResBuf>;

// The value of an expression in capitals, perhaps with an assignment in front of it. The unit becomes engineering when
// a number is in feet and inches. Throws CalError.
CalValue evaluateStatement(const OdString& statement, CalVariables& variables, int& unit);
