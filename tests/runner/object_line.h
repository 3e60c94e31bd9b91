// Converts objects of a drawing to readable lines: "circle (5,5) 3 layer Walls".
#pragma once
#include <string>
#include <vector>

#include "core/resbuf.h"
#include "database/id.h"

// Prints the class, the values in their stored order, and then layer, colour and other properties that differ from the
// defaults.
std::string objectLine(OdDbObjectId id);
std::string valuesLine(OdDbObjectId id);  // the same without the class
std::string variableValue(const OdResBuf& value);
// Entities of a block in draw order. If `block` is null, those of model space and all layouts.
std::vector<std::string> entityLines(OdDbObjectId block = {});

// Whether a line matches the expected one. Expected numbers can be rounded to three or more decimals; "..." matches any
// words.
bool isSameLine(const std::string& expected, const std::string& got);
