// Lets the user enter counts, distances and angles of an array as calculator expressions.
#pragma once
#include "array/array_data.h"
#include "core/translation.h"

constexpr Keywords expressionOption{L"Expression"};
constexpr Keywords yesNoOptions{L"Yes No"};
constexpr Text yesName{20669, L"Yes"}, noName{20670, L"No"};

// RTNORM with the new value, or after Enter with the old one. For counts of polar and path arrays, Enter returns
// RTNONE. Returns 0 if there is no calculator.
int promptIntegerExpression(const ArrayRun& run, int& value);
int promptDistanceExpression(double& value, bool positiveOnly, bool nonZero);
int promptAngleExpression(double& radians, bool positiveOnly);

// Whether the environment variable MaxArray allows this number of items. Reports an error unless `quiet`.
bool checkArrayObjectLimit(int rows, int items, int levels, bool quiet = false);
