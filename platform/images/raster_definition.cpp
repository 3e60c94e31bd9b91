/*
 * Implements image definitions, their links to images and the settings for images and wipeouts. A
 * definition keeps the path and size of its file and reads the pixels when they are first needed:
 * pixels() waits for them, while pixelsToShow() may leave the reading to the background and return
 * the previous picture until then. Both rely on triedIn_, which is 0 when the file must be read
 * again and otherwise tells in which search round it was last tried. The storedValues templates
 * list the fields for both saving and loading.
 */
#include "images/raster_definition.h"

#include "core/at_start.h"
#include "core/missing_files.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/files/drawing_writer.h"
#include "database/files/support_files.h"
#include "database/followed_files.h"
#include "database/stored_values.h"
#include "graphics/reduced_picture.h"
#include "images/background_loading.h"
#include "images/page_cache.h"
#include "windows/screen.h"

ODRX_DEFINE(OdDbRasterImageDef, OdDbObject, L"IMAGEDEF")
ODRX_DEFINE(OdDbRasterImageDefReactor, OdDbObject, L"IMAGEDEF_REACTOR")
ODRX_DEFINE(OdDbRasterVariables, OdDbObject, L"RASTERVARIABLES")
ODRX_DEFINE(OdDbWipeoutVariables, OdDbObject, L"WIPEOUTVARIABLES")

static constexpr const wchar_t* imagesKey = L"ACAD_IMAGE_DICT";
static constexpr const wchar_t* variablesKey = L"ACAD_IMAGE_VARS";

OdDbObjectId OdDbRasterImageDef::imageDictionary(const OdDbDatabase* drawing) {
  return drawing ? drawing->getDictionaryId(imagesKey) : OdDbObjectId();
}
OdDbObjectId OdDbRasterImageDef::createImageDictionary(OdDbDatabase* drawing) {
  return drawing ? drawing->getDictionaryId(imagesKey, true) : OdDbObjectId();
}

// With 600 x 300 pixels of 0.1 mm and inches as units, the result is about 2.36 x 1.18; without
// units it is 1 x 0.5. The width in pixels must not be 0.
OdGePoint2d sizeAtScaleOne(const OdGePoint2d& pixels, const OdGePoint2d& pixelSize, int units) {
  constexpr int millimeters = 4;
  if (pixelSize.x <= 0 || !units) return {1, pixels.y / pixels.x};
  const double unit = kvdbGetUnitsConversion(millimeters, units);
  return {pixels.x * pixelSize.x * unit, pixels.y * pixelSize.y * unit};
}

// Feet, yards, miles, microinches and mils have other codes here; the rest are the same in both lists.
int OdDbRasterImageDef::unitsFromInsunits(int code) {
  constexpr int units[] = {0, 5, 6, 8, 1, 2, 3, 4, 9, 10, 7};
  // Codes up to 10 go through the table, for example 1 (inches) to 5 and 4 (millimetres) to 1.
  // Codes from 11 to 20 stay as they are, and others count as no unit.
  return code < 0 || code > 20 ? 0 : code > 10 ? code : units[code];
}

// ---- The file ----

OdString OdDbRasterImageDef::foundFile() const {
  const OdString found = findFileOf(*this, activeName_);
  return found.empty() ? findFileOf(*this, sourceName_) : found;
}

OdResult OdDbRasterImageDef::setSourceFileName(const OdString& path) {
  assertWriteEnabled();
  sourceName_ = path;
  // A result other than eOk means that the file is missing or unreadable. The path is stored all
  // the same, while the size stays that of the previous file.
  if (setActiveFileName(path)) {
    activeName_ = path;
    forgetPixels();
  }
  return eOk;
}

OdResult OdDbRasterImageDef::setActiveFileName(const OdString& path) {
  const OdString found = findSupportFile(path, database());
  int width, height;
  ImageInfo info;
  // Tested before anything is changed, so a failure leaves the definition as it was.
  if (found.empty() || !readImageInfo(found, width, height, info)) return eFileNotFound;
  assertWriteEnabled();
  activeName_ = path;
  forgetPixels();
  takeSize(width, height, info);
  return eOk;
}

void OdDbRasterImageDef::takeSize(int width, int height, const ImageInfo& info) const {
  size_ = {double(width), double(height)};
  constexpr double inch = 25.4;
  const bool hasSize = info.xResolution > 0 && info.yResolution > 0;
  // Converts pixels per inch to millimetres per pixel: 254 gives 0.1. If one direction is missing,
  // both count as unknown.
  pixelSize_ = hasSize ? OdGePoint2d(inch / info.xResolution, inch / info.yResolution) : OdGePoint2d();
  units_ = hasSize ? kInch : kNone;
}

const OdString& OdDbRasterImageDef::openFile() const {
  // Remembers which file is being read; pixelsToShow() asks this stamp later whether the file has
  // been replaced.
  opened_ = FileStamp(foundFile());
  return opened_.path;
}

std::shared_ptr<const Pixels> OdDbRasterImageDef::pixels() const {
  if (!loaded_) return nullptr;
  // Reads if the pixels were forgotten, or if the last attempt failed and a new search round has
  // begun. Thus a missing file isn't searched for at every redraw.
  if (const int before = std::exchange(triedIn_, searchRound()); !before || (!pixels_ && before != triedIn_)) {
    // A finished background reading is used; an unfinished one is given up, and the file is read
    // here, because the caller needs the pixels now.
    const auto coming = std::exchange(coming_, nullptr);
    take(coming && coming->isDone() ? coming->picture() : readPicture(openFile()));
  }
  return pixels_;
}

void OdDbRasterImageDef::take(const ReadPicture& picture) const {
  pixels_ = picture.pixels;
  info_ = picture.info;
  // The size describes the file, not the pixels in memory. If they differ, the file itself is
  // asked, and if that fails, the old size stays.
  if (!pixels_ || size_ == OdGePoint2d(pixels_->width, pixels_->height)) return;
  const OdString found = foundFile();
  int width, height;
  ImageInfo info;  // what is too large for the memory comes smaller
  if (readImageInfo(found, width, height, info)) takeSize(width, height, info);
}

ShownPage OdDbRasterImageDef::pixelsToShow(OdDbObjectId asks) const {
  const bool isComing = coming_ && !coming_->isDone();
  if (!isComing && opened_.isReplaced()) {
    // pixels_ is left alone, so the old picture can be shown until the new one has been read.
    triedIn_ = 0;
    coming_ = nullptr;
  }
  // The opposite of the condition under which pixels() reads. Change them together, or windows
  // will wait for files here, or finished pictures won't be picked up.
  const bool isKnown = triedIn_ && (pixels_ || triedIn_ == searchRound());
  if (!loaded_ || isKnown || !areBackgroundPagesOn()) return {pixels()};
  if (!coming_) {
    if (openFile().empty()) {
      // Counts as an attempt, so that the search is only repeated in the next round.
      triedIn_ = searchRound();
      return ShownPage();
    }
    coming_ = loadInBackground(opened_.path);
  }
  if (!coming_->isDone()) {
    coming_->askedBy.insert(asks);
    return ShownPage{pixels_, true};
  }
  return {pixels()};
}

void OdDbRasterImageDef::forgetPixels() const {
  pixels_ = nullptr;
  coming_ = nullptr;
  triedIn_ = 0;
  forgetReducedPictures();
}

std::unique_ptr<OdDbObject> OdDbRasterImageDef::keptState() const {
  auto kept = OdDbObject::keptState();
  // Also resets triedIn_ in the copy, so a restored state reads its file again when it is shown.
  castTo<OdDbRasterImageDef>(kept.get())->forgetPixels();
  return kept;
}

void OdDbRasterImageDef::subErase(bool erasing) {
  if (erasing) forgetPixels();
}

OdResult OdDbRasterImageDef::load(bool modifyDatabase) {
  if (modifyDatabase && !loaded_) assertWriteEnabled();
  // Must come before pixels(), which returns null for an unloaded image. A failure restores the
  // old value below.
  const bool wasLoaded = std::exchange(loaded_, true);
  triedIn_ = 0;
  coming_ = nullptr;
  reloadPicture(foundFile());
  const bool comesLater = modifyDatabase && screen();  // until then the window shows the previous picture, or the frame
  // With a screen, it is enough that the file's header can be read, and the pixels follow when
  // drawn. Otherwise they are read now, and the result depends on them.
  if (comesLater ? fileInfo().depth > 0 : pixels() != nullptr) return eOk;
  loaded_ = wasLoaded;
  return eFileNotFound;
}

void OdDbRasterImageDef::unload(bool modifyDatabase) {
  if (modifyDatabase) assertWriteEnabled();
  loaded_ = false;
  forgetPixels();
}

ImageInfo OdDbRasterImageDef::fileInfo() const {
  int width, height;
  ImageInfo info;
  if (!readImageInfo(foundFile(), width, height, info)) {
    // Discards whatever the failed reading may have filled in; depth 0 is the sign of failure.
    info = {};
    info.depth = 0;
  }
  return info;
}

template <class Self, class Row>
void OdDbRasterImageDef::storedValues(Self& s, const Row& row) {
  using Definition = OdDbRasterImageDef;
  row.derived(90, 0);
  // Only the source path is saved, and loading sets both. An active path that differs from it is
  // therefore lost when the drawing is saved and opened again.
  row(1, s, &Definition::sourceName_,
      [](Definition& s, const OdString& path) { s.sourceName_ = s.activeName_ = path; });
  row(10, s.size_);
  row(11, s.pixelSize_);
  row(280, s.loaded_);
  row(281, s.units_, between(kNone, kInch));
}
STORED_BY_ROWS(OdDbRasterImageDef, OdDbObject, L"AcDbRasterImageDef")

// ---- The link ----

template <class Self, class Row>
void OdDbRasterImageDefReactor::storedValues(Self& s, const Row& row) {
  row.derived(90, 2);
  row(330, s.image_, always);
}
STORED_BY_ROWS(OdDbRasterImageDefReactor, OdDbObject, L"AcDbRasterImageDefReactor")

// ---- Variables ----

OdDbObjectId OdDbRasterVariables::create(OdDbDatabase* drawing) {
  if (!drawing) drawing = workingDatabase();
  auto root = drawing->getNamedObjectsDictionary();
  if (const OdDbObjectId known = root->getAt(variablesKey)) return known;
  // Write access is requested only when an entry has to be added.
  root.upgradeOpen();
  return root->setAt(variablesKey, std::make_unique<OdDbRasterVariables>())->objectId();
}

Opened<OdDbRasterVariables> OdDbRasterVariables::openRasterVariables(OdDb::OpenMode mode, OdDbDatabase* drawing) {
  if (!drawing) drawing = workingDatabase();
  if (!drawing) return {};
  return open<OdDbRasterVariables>(drawing->getNamedObjectsDictionary()->getAt(variablesKey), mode);
}

int OdDbRasterVariables::imageFrame() const {
  // The header variable takes precedence, except between reading a stored value and closing the
  // object, when the variable doesn't have that value yet.
  OdResBuf value;
  return database() && !isFrameNew_ && database()->headerVar(L"IMAGEFRAME", value) ? int(value.integer()) : frame_;
}
void OdDbRasterVariables::subClose() {
  // Hands a value that was read on to the header variable, once: the flag is cleared in the same
  // step.
  if (std::exchange(isFrameNew_, false)) database()->setHeaderVar(L"IMAGEFRAME", {RTSHORT, frame_});
}
void OdDbRasterVariables::followFrame() { change(frame_, imageFrame()); }
static const AtStart registered([] {
  // Saving writes frame_ itself, so it has to take over the current IMAGEFRAME beforehand.
  exportPreparations().push_back([](OdDbDatabase& drawing, OdDb::DwgVersion, bool) {
    if (auto variables = OdDbRasterVariables::openRasterVariables(OdDb::kForWrite, &drawing)) variables->followFrame();
  });
});

OdResult OdDbRasterVariables::setImageQuality(int quality) {
  if (quality != 0 && quality != 1) return eInvalidInput;
  change(quality_, quality);
  return eOk;
}

template <class Self, class Row>
void OdDbRasterVariables::storedValues(Self& s, const Row& row) {
  row.derived(90, 0);
  row(
      70, s, [](const OdDbRasterVariables& s) { return s.frame_; },
      [](OdDbRasterVariables& s, int frame) {
        s.frame_ = frame;
        // Makes subClose() pass the value on. Without the flag, imageFrame() would go on returning
        // the header variable and ignore what was read.
        s.isFrameNew_ = true;
      },
      between(0, 2));
  row(71, s.quality_, between(0, 1));
  row(72, s.units_);
}
STORED_BY_ROWS(OdDbRasterVariables, OdDbObject, L"AcDbRasterVariables")

void OdDbWipeoutVariables::setShowFrame(bool show) { change(showFrame_, show); }
template <class Self, class Row>
void OdDbWipeoutVariables::storedValues(Self& s, const Row& row) {
  row(70, s.showFrame_);
}
STORED_BY_ROWS(OdDbWipeoutVariables, OdDbObject, L"AcDbWipeoutVariables")
