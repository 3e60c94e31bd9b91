// Scale factor for the size of dimensions and related annotations.
#pragma once

double dimensionScale();  // DIMSCALE, or the current annotation scale
