// Preview of a dimension style: a part with dimensions.
#pragma once
#include <memory>

class OdDbEntity;
struct EditedStyle;

// The size of the part is adapted to the text height of the style.
std::unique_ptr<OdDbEntity> dimStyleSample(const EditedStyle& style);
