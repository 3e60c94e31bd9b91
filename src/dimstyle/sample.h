// A dimensioned part that shows what a style looks like.
#pragma once
#include <memory>

class OdDbEntity;
struct EditedStyle;

// As large as the texts of the style need it.
std::unique_ptr<OdDbEntity> dimStyleSample(const EditedStyle& style);
