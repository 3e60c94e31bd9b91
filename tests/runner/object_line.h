// Objects of a drawing as lines that a person can read and write: "circle (5,5) 3 layer Walls".
#pragma once
#include <string>
#include <vector>

#include "core/resbuf.h"
#include "database/id.h"

// Class, values in the order in which the object stores them, then layer, colour and whatever else is not as usual.
std::string objectLine(OdDbObjectId id);
std::string valuesLine(OdDbObjectId id);  // the same without the class
std::string variableValue(const OdResBuf& value);
// The entities of a block in draw order; of model space and all sheets when it is null.
std::vector<std::string> entityLines(OdDbObjectId block = {});

// Whether a line says the same as the expected one. Numbers may be rounded to three or more decimals, "..." stands for
// any words.
bool isSameLine(const std::string& expected, const std::string& got);
