// Files whose pages a drawing can show below its own objects: PDF files and design files. Other programs read them:
// files that crash these or never end do no harm.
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
  // A part of the page, which is cut into columns and rows from the upper left. On the screen parts reach some pixels
  // over their neighbours on the right and below, so that no gaps show between them. One that is printed stands alone,
  // wherever it begins.
  double columns = 1, rows = 1, column = 0, row = 0;
  bool isPart() const { return columns > 1 || rows > 1; }
  int overlap() const { return isPart() && !isPrinted ? 2 : 0; }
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
  const std::vector<UnderlayItem>& pages() const { return pages_; }
  const std::vector<Layer>& layers() const { return layers_; }
  // The page, or a part of it, over all of the pixels, transparent where nothing is drawn. `layersOn` says it for each
  // layer; empty: as in the file. False when it can't be drawn.
  bool draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, PageLook look = {}) const;
  // The same while this program goes on.
  std::unique_ptr<PageBeingDrawn> begin(int page, const std::vector<bool>& layersOn, int width, int height,
                                        PageLook look = {}) const;

 private:
  friend std::shared_ptr<const PageFile> openPages(const char* reader, const OdString& path, const OdString& password);
  const char* reader_ = nullptr;
  std::string path_, password_;
  std::vector<UnderlayItem> pages_;
  std::vector<Layer> layers_;
  // Pages that crashed the program or took too long, with the number of pixels: they aren't tried again in that size.
  std::shared_ptr<std::map<int, size_t>> harmful_ = std::make_shared<std::map<int, size_t>>();
};

// The programs that read them.
constexpr char pdfReader[] = "pdfpages", designReader[] = "designpages";
// Null when the file can't be read, or needs another password. Files that are open already are shared.
std::shared_ptr<const PageFile> openPages(const char* reader, const OdString& path, const OdString& password = {});

// Whether openPages answers at once. Else the file is read while this program goes on: ask again.
bool arePagesAtHand(const char* reader, const OdString& path);

// Asked for the password of a protected file, until it is right or the user gives up (false). It is remembered while
// the program runs.
using PasswordQuestion = std::function<bool(const OdString& path, OdString& password)>;
void setPasswordQuestion(PasswordQuestion question);
