#include "core/displayed_path.h"
#include "database/filer.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"
#include "objects/object_access.h"

namespace {

using Underlay = OdDbUnderlayReference;

Row<Underlay> factor(const wchar_t* name, double OdGeScale3d::*axis) {
  return {name, [axis](const Underlay& u) { return u.scaleFactors().*axis / u.realSize(); },
          [axis](Underlay& u, double value) {
            OdGeScale3d scale = u.scaleFactors();
            scale.*axis = value * u.realSize();
            return u.setScaleFactors(scale);
          }};
}

const Rows<Underlay> underlay{
    {L"Contrast", &Underlay::contrast, &Underlay::setContrast},
    {L"Fade", &Underlay::fade, &Underlay::setFade},
    {L"Monochrome", &Underlay::isMonochrome, &Underlay::setIsMonochrome},
    {L"Position", &Underlay::position, &Underlay::setPosition},
    factor(L"XScaleFactor", &OdGeScale3d::sx),
    factor(L"YScaleFactor", &OdGeScale3d::sy),
    factor(L"ZScaleFactor", &OdGeScale3d::sz),
    {L"ItemName", [](const Underlay& u) { return nameOfObject(u.definitionId()); }},
    {L"Rotation", &Underlay::rotation, &Underlay::setRotation},
    {L"File",
     [](const Underlay& u) -> std::optional<OdString> {
       const auto definition = open<OdDbUnderlayDefinition>(u.definitionId());
       return definition ? std::optional<OdString>(displayedSavedPath(definition->sourceFileName())) : std::nullopt;
     }},
    {L"Clipped", &Underlay::isClipped, &Underlay::setIsClipped}};

}  // namespace
