#include "editor/coordinates.h"
#include "objects/object_access.h"
#include "solids/section_plane.h"

namespace {

double above(const OdDbSection& s) { return s.height(OdDbSection::kHeightAboveSectionLine); }
double below(const OdDbSection& s) { return s.height(OdDbSection::kHeightBelowSectionLine); }

const Rows<OdDbSection> section{
    {L"SectionName", &OdDbSection::name, &OdDbSection::setName},
    {L"State", &OdDbSection::state, &OdDbSection::setState},
    {L"LiveSection", &OdDbSection::isLiveSectionEnabled, &OdDbSection::enableLiveSection},
    {L"TopHeight", above,
     [](OdDbSection& s, double height) { return s.setHeight(OdDbSection::kHeightAboveSectionLine, height); }},
    {L"BottomHeight", below,
     [](OdDbSection& s, double height) { return s.setHeight(OdDbSection::kHeightBelowSectionLine, height); }},
    {L"VerticalDirection", &OdDbSection::verticalDirection},
    {L"ViewingDirection", &OdDbSection::viewingDirection},
    {L"Coordinates", &OdDbSection::numVertices,
     [](const OdDbSection& s, int i) {
       const OdGePoint3d point = kvdbWcs2Ucs(s.getVertex(i));
       return std::vector<double>{point.x, point.y, point.z};
     },
     [](OdDbSection& s, int i, const std::vector<double>& numbers) {
       if (numbers.size() != 3) return eInvalidInput;
       return s.setVertex(i, kvdbUcs2Wcs(OdGePoint3d(numbers[0], numbers[1], numbers[2])));
     },
     nullptr}};

}  // namespace
