// Reads page descriptions in markup, of which .dwfx files consist: paths, glyphs and brushes. The unit is 1/96 inch,
// and the y axis points down.
#pragma once
#include "core/text.h"
#include "dwf/page_picture.h"

struct FixedPageParts {
  // Reads another part of the package. Returns false if there is none.
  std::function<bool(const OdString& name, std::string& bytes)> read;
  // Layers begin at elements whose names consist of this prefix and a number.
  std::string layerPrefix;
  std::map<int, int> layers;  // number of the element, number of the layer
};
// Returns false if `markup` isn't a page.
bool readFixedPage(std::string markup, const OdString& file, const FixedPageParts& parts, PagePicture& picture);

// The part that `reference` denotes within `file`, for example "../fonts/a.odttf".
OdString referredPart(const OdString& file, OdString reference);
