#include "database/files/newer_properties.h"

#include "core/color.h"
#include "database/database.h"
#include "database/drawing_file.h"
#include "database/drawing_state.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_objects.h"
#include "database/object_access.h"

namespace {

// Whether a true colour differs from all indexed ones.
bool hasExactColor(const BufferedObject& object, std::string_view marker) {
  const int64_t color = object.integer(420, -1, marker);
  if (color < 0) return false;
  const auto number = uint8_t(std::abs(object.integer(62, 0, marker)));
  return (OdCmEntityColor::lookUpRGB(number) & 0xFFFFFF) != (uint32_t(color) & 0xFFFFFF);
}

bool isTransparent(const BufferedObject& object) {
  constexpr int64_t byValue = 2 << 24, opaque = 255;
  const int64_t transparency = object.integer(440, 0, "AcDbEntity");
  return transparency & byValue && (transparency & 255) != opaque;
}

}  // namespace

OdDbObjectIdArray newerThanVersion(const OdDbDatabase& drawing, OdDb::DwgVersion version) {
  static const std::map<std::wstring_view, OdDb::DwgVersion> since = {
      {L"ACAD_TABLE", OdDb::k2004},  {L"ARC_DIMENSION", OdDb::k2004}, {L"LARGE_RADIAL_DIMENSION", OdDb::k2004},
      {L"DWFUNDERLAY", OdDb::k2004}, {L"MULTILEADER", OdDb::k2007},   {L"HELIX", OdDb::k2007},
      {L"SURFACE", OdDb::k2007},     {L"LIGHT", OdDb::k2007},         {L"SECTIONOBJECT", OdDb::k2007},
      {L"DGNUNDERLAY", OdDb::k2007}, {L"PDFUNDERLAY", OdDb::k2010},   {L"MESH", OdDb::k2010}};
  if (version == OdDb::kR12) {
    DxfOutput nowhere(version, 16, {});
    return writeDrawing(drawing, nowhere, {version, true, {}, false, true}, false).simpler;
  }
  OdDbObjectIdArray newer;
  drawing.state().slots.forEach([&](const OdDbStub& slot) {
    if (slot.isErased()) return;
    const auto at = since.find(slot.object->isA()->dxfName());
    if (at != since.end() && version < at->second) newer.append(OdDbObjectId(const_cast<OdDbStub*>(&slot)));
  });
  return newer;
}

bool usesNewerProperties(const BufferedObject& object) {
  if (object.type == "LAYER") return hasExactColor(object, "AcDbLayerTableRecord");
  if (object.type == "HATCH" && object.integer(450)) return true;
  if (object.type == "MTEXT" && object.integer(90)) return true;
  return hasExactColor(object, "AcDbEntity") || isTransparent(object);
}
