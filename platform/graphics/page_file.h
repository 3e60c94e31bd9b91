// Files whose pages can be attached to a drawing as underlays: PDF files, published plots (.dwf, .dwfx) and design
// files (.dgn). Sandboxed helper programs read and draw them, so that a damaged file can't crash this program.
//
//   const std::shared_ptr<const PageFile> file = openPages(pdfReader, path);
//   Pixels picture(800, 600);
//   if (file) file->draw(0, {}, picture);
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "core/text.h"
#include "geometry/point.h"

struct Pixels;

// One page of the file.
struct UnderlayItem {
  OdString name;
  OdGePoint2d least, most;             // extents in the page's own units
  int units = 1;                       // INSUNITS code
  bool isDamaged = false;              // only a part of it can be drawn
  std::vector<OdString> otherNames{};  // by which drawings of other programs may refer to it
};

struct PageLook {
  double thinnestLine = 0;  // minimum line width in pixels; 0: none
  bool isPrinted = false;   // for plotting, at 300 dpi
  bool isForDark = false;   // adapts the colours of lines and text to a dark background
  // Draws only one tile of the page; tiles are counted from the upper left.
  double columns = 1, rows = 1, column = 0, row = 0;
  bool isPart() const { return columns > 1 || rows > 1; }
  bool operator==(const PageLook&) const = default;
};

// A page that a helper program is drawing in the background.
class PageBeingDrawn {
 public:
  virtual ~PageBeingDrawn() = default;
  virtual bool isDone() const = 0;
  virtual bool take(Pixels& pixels) = 0;  // waits for the result; call it only once. False if the page can't be drawn
};

class PageFile {
 public:
  struct Layer {
    OdString name;
    bool isOn = true;  // as in the file
  };
  const std::vector<UnderlayItem>& pages() const { return pages_; }
  const std::vector<Layer>& layers() const { return layers_; }
  // Draws the page, or a tile of it, scaled to the size of `pixels`, with a transparent background. `layersOn` has one
  // entry for each layer; if it is empty, the file decides. Returns false if the page can't be drawn.
  bool draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, PageLook look = {}) const;
  // The same in the background.
  std::unique_ptr<PageBeingDrawn> begin(int page, const std::vector<bool>& layersOn, int width, int height,
                                        PageLook look = {}) const;

 private:
  friend std::shared_ptr<const PageFile> openPages(const char* reader, const OdString& path, const OdString& password);
  const char* reader_ = nullptr;
  std::string path_, password_;
  std::vector<UnderlayItem> pages_;
  std::vector<Layer> layers_;
  // Pages that crashed the helper program or took too long, with their number of pixels: they aren't drawn again in
  // that size.
  std::shared_ptr<std::map<int, size_t>> harmful_ = std::make_shared<std::map<int, size_t>>();
};

// Names of the helper programs.
constexpr char pdfReader[] = "pdfpages", designReader[] = "designpages", plotReader[] = "plotpages";
// Returns null if the file can't be read or needs another password. Files that are already open are shared.
std::shared_ptr<const PageFile> openPages(const char* reader, const OdString& path, const OdString& password = {});

// Whether openPages() returns without waiting. If not, starts to read the file in the background: call it again later.
bool arePagesAtHand(const char* reader, const OdString& path);

// Asks the user for the password of a protected file, repeatedly until it is correct or the user cancels (false). The
// password is remembered until the program ends.
using PasswordQuestion = std::function<bool(const OdString& path, OdString& password)>;
void setPasswordQuestion(PasswordQuestion question);
