#include "image/attach_image.h"

#include "app/command_services.h"
#include "core/displayed_path.h"
#include "core/path.h"
#include "core/translation.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/new_entity.h"
#include "editor/output.h"
#include "graphics/image_file.h"
#include "image/image_placement.h"
#include "images/raster_definition.h"
#include "images/raster_image.h"
#include "prompts/prompts.h"

static constexpr Text wrongFile{41275, L"\nInvalid or unsupported image file.\n"},
    isCutOff{0, L"\n%s is damaged or incomplete. Part of the image is missing."};

OdDbObjectId imageDefinitionNamed(const OdString& name) {
  const auto dictionary = open<OdDbDictionary>(OdDbRasterImageDef::imageDictionary(curDatabase()));
  return dictionary ? dictionary->getAt(name) : OdDbObjectId();
}

OdString imageNameFor(const OdString& path) {
  OdString plain = withoutExtension(fileName(path));
  std::ranges::replace(plain, L'|', L'_');  // only allowed in names from external references
  OdString name = plain;
  if (const auto dictionary = open<OdDbDictionary>(OdDbRasterImageDef::imageDictionary(curDatabase()))) {
    for (const auto& [known, id] : dictionary->entries()) {
      const auto definition = open<OdDbRasterImageDef>(id);
      const bool isOwn = definition && !isStoredElsewhere(*definition);
      if (isOwn && !definition->foundFile().empty() && isSamePath(definition->foundFile(), path)) return known;
    }
    for (int i = 1; dictionary->has(name); ++i) name = formatText(L"%s_%d", plain, i);
  }
  return name;
}

static void loadAgain(OdDbObjectId id) {
  open<OdDbRasterImageDef>(id, OdDb::kForWrite)->load(true);
  kvedPostRegen(kRegenEverything);  // updates existing images
}

HostStatus createAttachedImage(const ImageAttachRequest& request) {
  OdDbObjectId id = imageDefinitionNamed(request.name);
  if (id && !open<OdDbRasterImageDef>(id)->isLoaded()) loadAgain(id);
  auto made = std::make_unique<OdDbRasterImageDef>();
  if (!id && (made->setSourceFileName(request.path) || made->load())) return refuseAnswer(wrongFile);
  OdGePoint2d pixels = made->size(), pixelSize = made->resolutionMMPerPixel();
  if (const auto known = open<OdDbRasterImageDef>(id)) {
    pixels = known->size();
    pixelSize = known->resolutionMMPerPixel();
  }
  if (pixels.x <= 0 || pixels.y <= 0) return refuseAnswer(wrongFile);

  ImagePlacement placement(pixels, pixelSize);
  OdGeVector3d side = request.worldSide, upper = request.worldUpper;
  const bool isInWorld = !side.isZeroLength();
  if (!placement.run(request.placement)) return RTCAN;
  if (!isInWorld) {
    side = placement.side(false);
    upper = placement.side(true);
  }

  if (!id) {
    if (!request.savedPath.empty()) {
      made->setSourceFileName(request.savedPath);
      warnIfNotFoundLater(request.savedPath, request.path);
    }
    made->setActiveFileName(request.path);
    const auto dictionary =
        open<OdDbDictionary>(OdDbRasterImageDef::createImageDictionary(curDatabase()), OdDb::kForWrite);
    id = dictionary->setAt(request.name, std::move(made))->objectId();
    if (isPictureCutOff(request.path)) kvutPrintf(isCutOff, displayedPath(request.path));
  }
  auto image = newEntity<OdDbRasterImage>();
  for (auto option : {OdDbRasterImage::kShow, OdDbRasterImage::kShowUnAligned, OdDbRasterImage::kClip}) {
    image->setDisplayOpt(option, true);
  }
  image->setImageDefId(id);
  image->setOrientation(placement.origin(), side, upper);
  appendEntityToCurrentSpace(std::move(image));
  lastImagePath.set(request.path);
  lastImageName.set(request.name);
  return RTNORM;
}
