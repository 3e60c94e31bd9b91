// Names of lamp colours, indexed by OdDbLight::lampColorPreset.
#pragma once
#include "core/translation.h"

constexpr Text lampNames[] = {{53115, L"White (D65)"},
                              {53116, L"Fluorescent"},
                              {53117, L"Cool White"},
                              {53118, L"White Fluorescent"},
                              {53119, L"Daylight Fluorescent"},
                              {53120, L"Incandescent"},
                              {53121, L"Xenon"},
                              {53122, L"Halogen"},
                              {53123, L"Quartz"},
                              {53124, L"Metal Halide"},
                              {53125, L"Mercury"},
                              {53126, L"Phosphor Mercury"},
                              {53127, L"High Pressure Sodium"},
                              {53128, L"Low Pressure Sodium"}};
