// Lofts with guide curves: computes intermediate cross sections.
#pragma once
#include "solidedit/profile.h"

// Returns the sections and the outlines between them, all with the same number of curves. Empty if a guide doesn't
// cross every section.
std::vector<std::vector<BodyCurve>> outlinesAlongGuides(const std::vector<BodyProfile>& sections,
                                                        const std::vector<std::vector<BodyCurve>>& guides);
