// Counts, distances and angles of an array that are given as expressions of the calculator.
#pragma once
#include "array/array_data.h"
#include "core/translation.h"

constexpr Keywords expressionOption{L"Expression"};
constexpr Keywords yesNoOptions{L"Yes No"};
constexpr Text yesName{20669, L"Yes"}, noName{20670, L"No"};

// RTNORM with the value, or with the old one on Enter; a count keeps the old one with RTNONE unless the array is
// rectangular. 0 without a calculator.
int promptIntegerExpression(const ArrayRun& run, int& value);
int promptDistanceExpression(double& value, bool positiveOnly, bool nonZero);
int promptAngleExpression(double& radians, bool positiveOnly);

// Whether an array may have so many items: the environment value MaxArray tells. Says why not, unless it is quiet.
bool checkArrayObjectLimit(int rows, int items, int levels, bool quiet = false);
