// Pictures of pages that underlays show. What was drawn once is kept as long as there is room.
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
  std::shared_ptr<const Pixels> picture;  // null: it can't be drawn, or
  bool isComing = false;                  // it is yet to come; until then the picture is one of another size, or none
};
// `asks`: the underlay that is to be drawn again when its page has come.
ShownPage pageToShow(const WantedPage& wanted, OdDbObjectId asks);

// While there is one, nobody waits for pages: a window shows them as they come.
class PagesComeLater {
 public:
  PagesComeLater();
  ~PagesComeLater();
  PagesComeLater(const PagesComeLater&) = delete;

 private:
  const bool before_;
};
bool doPagesComeLater();
void drawWithFile(OdDbObjectId underlay);  // again, when its file has been opened
bool arePagesComing();                     // or pictures
// The underlays and images whose pages and pictures have come since the last call. Keeps the others coming: call it
// several times a second.
OdDbObjectIdArray takeThoseWithNewPages();
