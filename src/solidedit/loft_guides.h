// Cross sections and the curves along which a body is to run from one to the next.
#pragma once
#include "solidedit/profile.h"

// Outlines through which a smooth body follows the guides, all of as many curves each; the sections are among them.
// Empty: a guide doesn't cross every section.
std::vector<std::vector<BodyCurve>> outlinesAlongGuides(const std::vector<BodyProfile>& sections,
                                                        const std::vector<std::vector<BodyCurve>>& guides);
