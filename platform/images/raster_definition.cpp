#include "images/raster_definition.h"

#include "core/missing_files.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/files/support_files.h"
#include "images/kept_pages.h"
#include "images/read_aside.h"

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

// Feet, yards, miles, microinches and mils follow the inch; the rest have the same numbers in both.
int OdDbRasterImageDef::unitsFromInsunits(int code) {
  constexpr int units[] = {0, 5, 6, 8, 1, 2, 3, 4, 9, 10, 7};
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
  if (setActiveFileName(path)) activeName_ = path, forgetPixels();
  return eOk;
}

OdResult OdDbRasterImageDef::setActiveFileName(const OdString& path) {
  const OdString found = findSupportFile(path, database());
  int width, height;
  ImageInfo info;
  if (found.empty() || !readImageInfo(found, width, height, info)) return eFileNotFound;
  assertWriteEnabled();
  activeName_ = path;
  size_ = {double(width), double(height)};
  constexpr double inch = 25.4;
  const bool hasSize = info.xResolution > 0 && info.yResolution > 0;
  pixelSize_ = hasSize ? OdGePoint2d(inch / info.xResolution, inch / info.yResolution) : OdGePoint2d();
  units_ = hasSize ? kInch : kNone;
  forgetPixels();
  return eOk;
}

std::shared_ptr<const Pixels> OdDbRasterImageDef::pixels() const {
  if (!loaded_) return nullptr;
  if (const int before = std::exchange(triedIn_, searchRound()); !before || (!pixels_ && before != triedIn_)) {
    const auto coming = std::exchange(coming_, nullptr);
    take(coming && coming->isDone() ? coming->picture() : readPicture(foundFile()));
  }
  return pixels_;
}

void OdDbRasterImageDef::take(const ReadPicture& picture) const {
  if (picture.pixels) pixels_ = picture.pixels, isBitonal_ = picture.isBitonal;
}

ShownPage OdDbRasterImageDef::pixelsToShow(OdDbObjectId asks) const {
  const bool isKnown = triedIn_ && (pixels_ || triedIn_ == searchRound());
  if (!loaded_ || isKnown || !doPagesComeLater()) return {pixels()};
  if (!coming_) {
    const OdString found = foundFile();
    if (found.empty()) return triedIn_ = searchRound(), ShownPage();
    coming_ = readAside(found);
  }
  if (!coming_->isDone()) return coming_->askedBy.insert(asks), ShownPage{nullptr, true};
  return {pixels()};
}

void OdDbRasterImageDef::forgetPixels() const { pixels_ = nullptr, coming_ = nullptr, triedIn_ = 0; }

std::unique_ptr<OdDbObject> OdDbRasterImageDef::keptState() const {
  auto kept = OdDbObject::keptState();
  castTo<OdDbRasterImageDef>(kept.get())->forgetPixels();
  return kept;
}

void OdDbRasterImageDef::subErase(bool erasing) {
  if (erasing) forgetPixels();
}

OdResult OdDbRasterImageDef::load(bool modifyDatabase) {
  if (modifyDatabase) assertWriteEnabled();
  const bool wasLoaded = std::exchange(loaded_, true);
  triedIn_ = 0, coming_ = nullptr;
  if (pixels()) return eOk;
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
  if (!readImageInfo(foundFile(), width, height, info)) info = {}, info.depth = 0;
  return info;
}

OdResult OdDbRasterImageDef::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbRasterImageDef");
  filer.wrInt32(90, 0);
  filer.wrString(1, sourceName_);
  filer.wrPoint2d(10, size_);
  filer.wrPoint2d(11, pixelSize_);
  filer.wrInt16(280, loaded_);
  filer.wrInt16(281, units_);
  return eOk;
}

OdResult OdDbRasterImageDef::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRasterImageDef")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 90) filer.rdInt32();
    if (group == 1) sourceName_ = activeName_ = filer.rdString();
    if (group == 10) size_ = filer.rdPoint2d();
    if (group == 11) pixelSize_ = filer.rdPoint2d();
    if (group == 280) loaded_ = filer.rdBool();
    if (group == 281) units_ = Units(std::clamp(filer.rdInt16(), 0, 5));
  }
  return eOk;
}

// ---- The link ----

OdResult OdDbRasterImageDefReactor::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbRasterImageDefReactor");
  filer.wrInt32(90, 2);
  filer.wrObjectId(330, image_);
  return eOk;
}
OdResult OdDbRasterImageDefReactor::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRasterImageDefReactor")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 90) filer.rdInt32();
    if (group == 330) image_ = filer.rdObjectId();
  }
  return eOk;
}

// ---- Variables ----

OdDbObjectId OdDbRasterVariables::create(OdDbDatabase* drawing) {
  if (!drawing) drawing = workingDatabase();
  auto root = drawing->getNamedObjectsDictionary();
  if (const OdDbObjectId known = root->getAt(variablesKey)) return known;
  root.upgradeOpen();
  return root->setAt(variablesKey, std::make_unique<OdDbRasterVariables>())->objectId();
}

Opened<OdDbRasterVariables> OdDbRasterVariables::openRasterVariables(OdDb::OpenMode mode, OdDbDatabase* drawing) {
  if (!drawing) drawing = workingDatabase();
  if (!drawing) return {};
  return open<OdDbRasterVariables>(drawing->getNamedObjectsDictionary()->getAt(variablesKey), mode);
}

int OdDbRasterVariables::imageFrame() const {
  OdResBuf value;
  return database() && !isFrameNew_ && database()->headerVar(L"IMAGEFRAME", value) ? int(value.integer()) : frame_;
}
void OdDbRasterVariables::subClose() {
  if (std::exchange(isFrameNew_, false)) database()->setHeaderVar(L"IMAGEFRAME", {RTSHORT, frame_});
}
OdResult OdDbRasterVariables::setImageQuality(int quality) {
  if (quality != 0 && quality != 1) return eInvalidInput;
  change(quality_, quality);
  return eOk;
}

OdResult OdDbRasterVariables::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbRasterVariables");
  filer.wrInt32(90, 0);
  filer.wrInt16(70, int16_t(imageFrame()));
  filer.wrInt16(71, int16_t(quality_));
  filer.wrInt16(72, int16_t(units_));
  return eOk;
}
OdResult OdDbRasterVariables::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRasterVariables")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 90) filer.rdInt32();
    if (group == 70) frame_ = std::clamp(filer.rdInt16(), 0, 2), isFrameNew_ = true;
    if (group == 71) quality_ = filer.rdBool();
    if (group == 72) units_ = filer.rdInt16();
  }
  return eOk;
}

void OdDbWipeoutVariables::setShowFrame(bool show) { change(showFrame_, show); }
OdResult OdDbWipeoutVariables::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbWipeoutVariables");
  filer.wrInt16(70, showFrame_);
  return eOk;
}
OdResult OdDbWipeoutVariables::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbWipeoutVariables")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 70) showFrame_ = filer.rdBool();
  }
  return eOk;
}
