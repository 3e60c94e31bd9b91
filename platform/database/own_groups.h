// Extended data begins with group 1001. Before that, groups from 1000 to 1071 are the object's own data, for example in
// the parameters of dynamic blocks. Outside of DXF files they have other numbers, so that they can be told apart.
#pragma once

constexpr int numberOfOwnGroup(int group) { return group - 400; }
constexpr bool isOwnGroup(int group) { return group >= numberOfOwnGroup(1000) && group <= numberOfOwnGroup(1071); }
constexpr int numberInFile(int group) { return isOwnGroup(group) ? group - numberOfOwnGroup(0) : group; }
