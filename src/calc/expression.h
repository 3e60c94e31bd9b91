// Parser and evaluator of the geometric calculator.
#pragma once
#include "calc/function.h"

using CalVariables = std::map<OdString, OdResBuf>;

// Evaluates an expression or an assignment, given in upper case. Sets `unit` to engineering if a number is in feet and
// inches. Throws CalError.
CalValue evaluateStatement(const OdString& statement, CalVariables& variables, int& unit);
