// Renders pages of underlay files in the background, and caches the pictures while there is room.
#pragma once
#include "database/id.h"
#include "graphics/page_file.h"
#include "images/picture_colors.h"

struct WantedPage {
  std::shared_ptr<const PageFile> file;
  int page = 0, width = 0, height = 0;
  std::vector<bool> layersOn;
  PageLook look;
  PictureColors colors;
  bool operator==(const WantedPage&) const = default;
};

enum class PageState { kMissing, kComes, kShown };

struct ShownPage {
  std::shared_ptr<const Pixels> picture;  // null if not available
  bool isComing = false;                  // still being rendered; `picture` may be one of another size
};
// `asks` is the underlay to redraw when the page is ready.
ShownPage pageToShow(const WantedPage& wanted, OdDbObjectId asks);

// RAII guard for windows: during its lifetime, nothing waits for pages; they appear when they are ready.
class BackgroundPages {
 public:
  BackgroundPages();
  ~BackgroundPages();
  BackgroundPages(const BackgroundPages&) = delete;

 private:
  const bool before_;
};
bool areBackgroundPagesOn();
void drawWithFile(OdDbObjectId underlay);  // redraws the underlay when its file has been opened
bool arePagesComing();                     // including images
// Returns the underlays and images whose pages or pictures have arrived since the last call, and starts rendering the
// next ones. Call it several times a second.
OdDbObjectIdArray takeObjectsWithNewPages();
