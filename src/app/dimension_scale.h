// How large dimensions and what goes with them are drawn.
#pragma once

double dimensionScale();  // DIMSCALE, or that of the annotation scale
