#include "images/page_cache.h"

#include <list>

#include "core/user_break.h"
#include "database/lasting_id.h"
#include "entities/spatial_index.h"
#include "graphics/pixels.h"
#include "images/background_loading.h"
#include "images/underlay_reference.h"

namespace {

bool comeLater = false;

struct Coming {
  WantedPage wanted;
  LastingIds askedBy;
  std::unique_ptr<PageBeingDrawn> drawn;  // null while waiting
};

// A null picture is a valid entry: it records that the page can't be drawn, so that redrawing
// doesn't try it again.
struct KeptPage {
  WantedPage wanted;
  std::shared_ptr<const Pixels> picture;
  size_t size() const { return picture ? picture->argb.size() * sizeof(uint32_t) : 0; }
};

bool isSamePage(const WantedPage& a, const WantedPage& b) {
  return a.file == b.file && a.page == b.page && a.layersOn == b.layersOn && a.look.columns == b.look.columns &&
         a.look.rows == b.look.rows && a.look.column == b.look.column && a.look.row == b.look.row;
}

class PageCache {
 public:
  ShownPage show(const WantedPage& wanted, OdDbObjectId asks);
  OdDbObjectIdArray takeArrived();
  bool areComing() const { return !coming_.empty(); }

 private:
  const KeptPage* find(const WantedPage& wanted);
  std::shared_ptr<const Pixels> keep(const WantedPage& wanted, std::shared_ptr<const Pixels> picture);
  void ask(const WantedPage& wanted, OdDbObjectId asks);
  void beginMore();

  std::list<KeptPage> kept_;  // most recently shown first
  std::list<Coming> coming_;  // most recently requested first, because those are visible
};

const KeptPage* PageCache::find(const WantedPage& wanted) {
  const auto known = std::ranges::find(kept_, wanted, &KeptPage::wanted);
  if (known == kept_.end()) return nullptr;
  // Splicing relinks the node without copying it, which keeps the list in order of use; keep()
  // drops entries from the other end.
  kept_.splice(kept_.begin(), kept_, known);
  return &kept_.front();
}

std::shared_ptr<const Pixels> PageCache::keep(const WantedPage& wanted, std::shared_ptr<const Pixels> picture) {
  constexpr size_t room = size_t(512) << 20;
  kept_.push_front({wanted, inColors(picture, wanted.colors)});
  size_t size = 0;
  const auto isTooMuch = [&](const KeptPage& page) { return (size += page.size()) > room; };
  // The sum starts after the new entry, which therefore stays however large it is. The first entry
  // that exceeds the room goes, together with everything older: with 200, 200 and 200 MB behind
  // the new one, the sums are 200, 400 and 600, so the third is dropped.
  kept_.erase(std::find_if(std::next(kept_.begin()), kept_.end(), isTooMuch), kept_.end());
  return kept_.front().picture;
}

ShownPage PageCache::show(const WantedPage& wanted, OdDbObjectId asks) {
  if (const KeptPage* known = find(wanted)) return {known->picture};
  if (!comeLater) {
    const auto picture = std::make_shared<Pixels>(wanted.width, wanted.height);
    const bool isDrawn = wanted.file->draw(wanted.page, wanted.layersOn, *picture, wanted.look);
    // A page interrupted by Esc must not be kept as one that can't be drawn, or it would stay
    // empty.
    if (!isDrawn && isEscTyped()) return {};
    return {keep(wanted, isDrawn ? picture : nullptr)};
  }
  ask(wanted, asks);
  const auto standIn = std::ranges::find_if(
      kept_, [&](const KeptPage& page) { return page.picture && isSamePage(page.wanted, wanted); });
  return {standIn == kept_.end() ? nullptr : standIn->picture, true};
}

void PageCache::ask(const WantedPage& wanted, OdDbObjectId asks) {
  // If the zoom has changed, drop the requests of this underlay for parts in the old size, unless rendering has started
  // or other underlays need them, too.
  if (wanted.look.isPart()) {
    for (Coming& one : coming_)
      if (!one.drawn && one.wanted.look.isPart() && one.wanted.look.columns != wanted.look.columns)
        one.askedBy.erase(asks);
    coming_.remove_if([](const Coming& one) { return !one.drawn && one.askedBy.empty(); });
  }
  // A request whose rendering hasn't started gets the new size.
  auto same = std::ranges::find_if(
      coming_, [&](const Coming& one) { return one.drawn ? one.wanted == wanted : isSamePage(one.wanted, wanted); });
  // A request that is being rendered only matches if everything is equal, because its size is
  // already fixed. Otherwise a new entry is made, and both may be under way for the same page.
  if (same == coming_.end()) same = coming_.emplace(coming_.begin());
  same->wanted = wanted;
  same->askedBy.insert(asks);
  // beginMore() starts from the front, so the latest request gets the next free place, even if it
  // was queued long ago.
  coming_.splice(coming_.begin(), coming_, same);
  beginMore();
}

void PageCache::beginMore() {
  constexpr int atOnce = 4;
  auto begun = std::ranges::count_if(coming_, [](const Coming& one) { return one.drawn != nullptr; });
  for (auto one = coming_.begin(); one != coming_.end() && begun < atOnce; ++one) {
    if (one->drawn) continue;
    const WantedPage& wanted = one->wanted;
    one->drawn = wanted.file->begin(wanted.page, wanted.layersOn, wanted.width, wanted.height, wanted.look);
    ++begun;
  }
}

OdDbObjectIdArray PageCache::takeArrived() {
  OdDbObjectIdArray arrived;
  for (auto one = coming_.begin(); one != coming_.end();) {
    if (!one->drawn || !one->drawn->isDone()) {
      ++one;
      continue;
    }
    const auto picture = std::make_shared<Pixels>(one->wanted.width, one->wanted.height);
    const bool isDrawn = one->drawn->take(*picture);
    // The page may have been drawn without waiting in the meantime; a second entry would only take
    // up room. Failures are kept too, so that those who asked get a final answer.
    if (!find(one->wanted)) keep(one->wanted, isDrawn ? picture : nullptr);
    for (OdDbObjectId id : one->askedBy.take()) arrived.append(id);
    one = coming_.erase(one);
  }
  // The finished pages have freed places, and no other call would fill them until the next
  // request.
  beginMore();
  return arrived;
}

PageCache& keptPages() {
  static PageCache& pages = *new PageCache;  // never destroyed, because files may outlive static objects
  return pages;
}

LastingIds& withoutFile = *new LastingIds;

}  // namespace

ShownPage pageToShow(const WantedPage& wanted, OdDbObjectId asks) { return keptPages().show(wanted, asks); }
// Remembering the previous value lets guards be nested: the end of an inner one leaves the mode of
// the outer one on.
BackgroundPages::BackgroundPages() : before_(std::exchange(comeLater, true)) {}
BackgroundPages::~BackgroundPages() { comeLater = before_; }
bool areBackgroundPagesOn() { return comeLater; }
void drawWithFile(OdDbObjectId underlay) { withoutFile.insert(underlay); }
bool arePagesComing() { return !withoutFile.empty() || keptPages().areComing() || arePicturesBeingRead(); }
OdDbObjectIdArray takeObjectsWithNewPages() {
  OdDbObjectIdArray arrived = keptPages().takeArrived();
  for (OdDbObjectId id : takeObjectsWithLoadedPictures()) arrived.append(id);
  for (OdDbObjectId id : withoutFile.take()) {
    const auto underlay = open<OdDbUnderlayReference>(id);
    OdGeExtents3d box;
    // Others request their page again.
    if (underlay && underlay->getGeomExtents(box) == eOk) {
      forgetBox(id);
      arrived.append(id);
    }
  }
  return arrived;
}
