// Files whose pages a drawing can show below its own objects: PDF files and design files.
#pragma once
#include <memory>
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

struct PageLook {
  double thinnestLine = 0;  // pixels; 0: as thin as the file says
  bool isPrinted = false;   // with 300 dots per inch
  bool isForDark = false;   // lines and texts in colours that show on a dark ground
  // A part of the page, which is cut into columns and rows from the upper left. Parts reach some pixels over their
  // neighbours on the right and below, so that no gaps show between them.
  int columns = 1, rows = 1, column = 0, row = 0;
  bool isPart() const { return columns > 1 || rows > 1; }
  int overlap() const { return isPart() ? 2 : 0; }
  bool operator==(const PageLook&) const = default;
};

// A page that another process draws meanwhile.
class PageBeingDrawn {
 public:
  virtual ~PageBeingDrawn() = default;
  virtual bool isDone() const = 0;
  virtual bool take(Pixels& pixels) = 0;  // once; waits for it. False when it can't be drawn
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
  // The page, or a part of it, over all of the pixels, transparent where nothing is drawn. `layersOn` says it for each layer;
  // empty: as in the file. False when it can't be drawn.
  virtual bool draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, PageLook look = {}) const = 0;
  // Whether `begin` can do the same while this program goes on.
  virtual bool isDrawnAside() const { return false; }
  virtual std::unique_ptr<PageBeingDrawn> begin(int /*page*/, const std::vector<bool>& /*layersOn*/, int /*width*/,
                                                int /*height*/, PageLook = {}) const {
    return nullptr;
  }

 protected:
  std::vector<UnderlayItem> pages_;
  std::vector<Layer> layers_;
};
