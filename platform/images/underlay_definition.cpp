/*
 * Finds and opens the file behind an underlay and answers questions about its page. file() opens
 * it on first use and remembers failed attempts; page(), items() and the size methods all go
 * through it. The last known page size is kept in seen_ and travels in the extended data, so that
 * an underlay keeps its size while the file is missing. followFile() drops a replaced file, and
 * the next file() opens it again.
 */
#include "images/underlay_definition.h"

#include "core/missing_files.h"
#include "core/translation.h"
#include "core/user_break.h"
#include "database/extended_data.h"
#include "database/external_references.h"
#include "database/files/support_files.h"
#include "database/stored_values.h"
#include "database/symbol_tables.h"
#include "images/page_cache.h"
#include "images/underlay_reference.h"
#include "windows/screen.h"

ODRX_DEFINE_ABSTRACT(OdDbUnderlayDefinition, OdDbObject)
ODRX_DEFINE(OdDbPdfDefinition, OdDbUnderlayDefinition, L"PDFDEFINITION")
ODRX_DEFINE(OdDbDwfDefinition, OdDbUnderlayDefinition, L"DWFDEFINITION")
ODRX_DEFINE(OdDbDgnDefinition, OdDbUnderlayDefinition, L"DGNDEFINITION")

// ---- The file ----

OdResult OdDbUnderlayDefinition::setSourceFileName(const OdString& path) {
  assertWriteEnabled();
  sourceName_ = path;
  return setActiveFileName(path);
}

OdResult OdDbUnderlayDefinition::setActiveFileName(const OdString& path) {
  assertWriteEnabled();
  activeName_ = path;
  // Forgetting both the file and the last attempt makes file() search again.
  file_ = nullptr;
  triedIn_ = 0;
  return eOk;
}

OdResult OdDbUnderlayDefinition::setItemName(const OdString& name) {
  // The remembered size belongs to the former page, so it goes with the old name.
  if (name != itemName_) change(seen_, OdGePoint3d());
  change(itemName_, name);
  return eOk;
}

OdString OdDbUnderlayDefinition::foundFile() const {
  // The active path has priority; the stored one is the fallback.
  const OdString found = findFileOf(*this, activeName_);
  return found.empty() ? findFileOf(*this, sourceName_) : found;
}

OdResult OdDbUnderlayDefinition::load(const OdString& password) {
  // Also if the file is missing, so that the underlay appears once the file is back.
  if (!loaded_) change(loaded_, true);
  const OdString path = foundFile();
  if (path.empty()) return eFileNotFound;
  const auto read = openFile(path, password);
  if (!read) return eInvalidInput;
  file_ = read;
  followNews();
  // Without a page name it is enough that the file opens.
  return itemName_.empty() || page() >= 0 ? eOk : eKeyNotFound;
}

void OdDbUnderlayDefinition::unload() {
  if (loaded_) change(loaded_, false);
  file_ = nullptr;
  triedIn_ = 0;
}

std::shared_ptr<const PageFile> OdDbUnderlayDefinition::openFile(const OdString& path, const OdString& password) const {
  // Stamped before reading, so that a file replaced meanwhile is noticed by followFile().
  opened_ = FileStamp(path);
  return openPages(reader(), path, password);
}

void OdDbUnderlayDefinition::followFile() const {
  if (opened_.isReplaced()) {
    file_ = nullptr;
    triedIn_ = 0;
  }
}

static constexpr int notAgain = -1;  // the file exists, but is damaged or has an unknown password

bool OdDbUnderlayDefinition::isComing() const {
  if (!screen() && !areBackgroundPagesOn()) return false;
  const BackgroundPages withoutIt;
  // file() must come first: it records a failed attempt in triedIn_, which the later tests tell
  // apart from a file that is still coming.
  return !file() && loaded_ && triedIn_ != notAgain && triedIn_ != searchRound();
}

std::shared_ptr<const PageFile> OdDbUnderlayDefinition::file() const {
  if (!loaded_) return nullptr;
  // A missing file is searched for again in the next search round, a damaged one only after
  // triedIn_ is reset.
  if (file_ || triedIn_ == notAgain || triedIn_ == searchRound()) return file_;
  const OdString path = foundFile();
  // Leaves triedIn_ alone, so the next call asks again.
  if (!path.empty() && areBackgroundPagesOn() && !arePagesAtHand(reader(), path)) return nullptr;
  triedIn_ = path.empty() ? searchRound() : notAgain;
  if (!path.empty()) file_ = openFile(path);
  followNews();
  // An attempt that Esc may have stopped says nothing about the file, so it may be repeated.
  if (!file_ && isEscTyped()) triedIn_ = 0;
  return file_;
}

// ---- Pages ----

std::vector<UnderlayItem> OdDbUnderlayDefinition::items() const {
  const auto read = file();
  return read ? read->pages() : std::vector<UnderlayItem>();
}

int OdDbUnderlayDefinition::page() const {
  const auto read = file();
  if (!read) return -1;
  const std::vector<UnderlayItem>& all = read->pages();
  // Proper names are compared first throughout, so another page's alternative name can't win over
  // them.
  auto at = std::ranges::find_if(all, [&](const UnderlayItem& item) { return equalNoCase(item.name, itemName_); });
  if (at == all.end())
    at = std::ranges::find_if(all, [&](const UnderlayItem& item) {
      return std::ranges::any_of(item.otherNames, [&](const OdString& name) { return equalNoCase(name, itemName_); });
    });
  return at == all.end() ? -1 : int(at - all.begin());
}

bool OdDbUnderlayDefinition::getUnderlayItem(UnderlayItem& item) const {
  const int number = page();
  if (number < 0) return false;
  item = file()->pages()[size_t(number)];
  // A page without width or height counts as unavailable, although item is filled in.
  return item.most.x > item.least.x && item.most.y > item.least.y;
}

OdGePoint2d OdDbUnderlayDefinition::pageStart() const {
  UnderlayItem item;
  return getUnderlayItem(item) ? item.least : OdGePoint2d();
}

OdGePoint2d OdDbUnderlayDefinition::pageSize() const {
  UnderlayItem item;
  if (getUnderlayItem(item)) return item.most;
  return seen_.x > 0 && seen_.y > 0 ? seen_.convert2d() : OdGePoint2d(8.5, 11);
}

int OdDbUnderlayDefinition::pageUnits() const {
  UnderlayItem item;
  // The stored unit is used only if the page can't be read now but was seen before.
  return getUnderlayItem(item) || !isSeen() ? item.units : int(seen_.z);
}

void OdDbUnderlayDefinition::followNews() const {
  UnderlayItem item;
  // Refreshes a size that is already known; subClose() records the first one.
  if (!file_ || !isSeen() || !getUnderlayItem(item)) return;
  seen_ = {item.most.x, item.most.y, double(item.units)};
}

// Its size with its unit, and a 1 behind it when it is unloaded.
constexpr wchar_t sizeData[] = L"UNDERLAY_SIZE";

void OdDbUnderlayDefinition::subClose() {
  OdDbObject::subClose();
  // Tests file_ instead of calling file(), which could open the file.
  if (UnderlayItem item; database() && file_ && !isSeen() && getUnderlayItem(item))  // not read for that alone
    seen_ = {item.most.x, item.most.y, double(item.units)};
  // The name must be registered because xData() will use it.
  if (database() && (isSeen() || !loaded_)) registerApplication(database(), sizeData);
}

OdResBufList OdDbUnderlayDefinition::xData(const OdString& application) const {
  OdResBufList data = OdDbObject::xData(application);
  if ((isSeen() || !loaded_) && (application.empty() || equalNoCase(application, sizeData))) {
    // A page reaching to 8.5,11 with unit code 1 is stored as the point 8.5,11,1.
    data.insert(data.end(), {{1001, sizeData}, OdResBuf(1010, seen_)});
    if (!loaded_) data.push_back({1070, 1});
  }
  return data;
}

// Takes its own entries out and passes the rest on. The mere presence of a 1070 group means
// unloaded; without own entries, size and state stay as they are.
OdResult OdDbUnderlayDefinition::setXData(const OdResBufList& data) {
  assertWriteEnabled();
  OdResBufList others = data;
  const OdResBufList own = takeApplication(others, sizeData);
  if (!own.empty()) seen_ = own.size() > 1 ? own[1].point() : OdGePoint3d();
  if (!own.empty()) loaded_ = !std::ranges::count(own, 1070, &OdResBuf::type);
  return OdDbObject::setXData(others);
}

// ---- DXF groups ----

template <class Self, class Row>
void OdDbUnderlayDefinition::storedValues(Self& s, const Row& row) {
  using Definition = OdDbUnderlayDefinition;
  // The active path isn't stored, so after reading it equals the source path.
  row(1, s, &Definition::sourceName_,
      [](Definition& s, const OdString& path) { s.sourceName_ = s.activeName_ = path; });
  row(2, s.itemName_);
}
STORED_BY_ROWS(OdDbUnderlayDefinition, OdDbObject, L"AcDbUnderlayDefinition")
