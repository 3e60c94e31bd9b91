// Files whose pages a drawing can show below its own objects: PDF files and design files.
#pragma once
#include <vector>

#include "core/text.h"
#include "geometry/point.h"

struct Pixels;

// One page as the file has it.
struct UnderlayItem {
  OdString name;
  OdGePoint2d least, most;  // its extents, in its own units
  int units = 1;            // INSUNITS code of these
};

class PageFile {
 public:
  struct Layer {
    OdString name;
    bool isOn = true;  // as the file has it
  };
  virtual ~PageFile() = default;
  const std::vector<UnderlayItem>& pages() const { return pages_; }
  const std::vector<Layer>& layers() const { return layers_; }
  // The whole page over all of the pixels, transparent where nothing is drawn. `layersOn` says it for each layer;
  // empty: as in the file. False when it can't be drawn.
  virtual bool draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, bool onDark = false) const = 0;
  // Otherwise its pages are paper, and only turning their colours makes them readable on a dark ground.
  virtual bool hasColorsForDark() const { return false; }

 protected:
  std::vector<UnderlayItem> pages_;
  std::vector<Layer> layers_;
};
