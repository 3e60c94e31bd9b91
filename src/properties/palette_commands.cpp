// PROPERTIES and PROPERTIESCLOSE; PGETPOINT and PEDITMTEXT do the palette's work in the drawing.
#include "app/command.h"
#include "core/variables.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "editor/text_editing.h"
#include "entities/entity.h"
#include "properties/palette.h"
#include "windows/resources.h"

namespace {

constexpr Text askPointOfProperty{23781, L"\n在图形中拾取点:"};

class CKvPropertiesCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"PROPERTIESCMD"; }
  int execute() override {
    if (auto* palette = CKvPropertiesPaletteSet::instancePtr()) palette->ShowPane(true, true);
    return RTNORM;
  }
};

class CKvPropertiesCloseCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"PropertiesCloseCmd"; }
  int execute() override {
    if (auto* palette = CKvPropertiesPaletteSet::instancePtr()) palette->ShowPane(false, true, false);
    return RTNORM;
  }
};

class CKvPGetPointCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"pGetPoint"; }
  int execute() override {
    auto* palette = CKvPropertiesPaletteSet::instancePtr();
    OdGePoint3d point;
    lmutads::getVar(L"LASTPOINT", point);
    const bool isAsked = palette && palette->takePointRequest(point);
    const OdGePoint3d base = point;
    if (const HostStatus status = kvedGetPoint(&base, askPointOfProperty, point); status != RTNORM) return status;
    if (isAsked)
      palette->givePoint(point);
    else
      lmutads::setVar(L"LASTPOINT", point);
    return RTNORM;
  }
};

class CKvPEditMtextCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"PEDITMTEXT"; }
  int execute() override {
    auto* palette = CKvPropertiesPaletteSet::instancePtr();
    const OdDbObjectIdArray ids = palette ? palette->shownObjects() : OdDbObjectIdArray();
    for (OdDbObjectId id : ids) {
      auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
      if (entity && hasEditableText(*entity) && !editTextInPlace(*entity)) break;
    }
    return RTNORM;
  }
};

ANNOUNCE_COMMAND(CKvPropertiesCmd);
ANNOUNCE_COMMAND(CKvPropertiesCloseCmd);
ANNOUNCE_COMMAND(CKvPGetPointCmd);
ANNOUNCE_COMMAND(CKvPEditMtextCmd);

}  // namespace
