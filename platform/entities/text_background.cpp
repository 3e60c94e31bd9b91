// Restores text background masks from DXF versions that have no groups for them.
#include "database/files/groups_in_data.h"

#include "core/at_start.h"
#include "database/objects_of_class.h"
#include "entities/mtext.h"

static void takeBackground(OdDbMText& text, const OdResBufList& background) {
  OdCmColor color;
  for (size_t i = 0; i + 1 < background.size(); i += 2) {
    const OdResBuf& value = background[i + 1];
    const auto number = value.type == 1071 ? uint32_t(value.integer()) : 0;
    switch (background[i].integer()) {
      case 90:
        text.setBackgroundFill(number & 1);
        text.setUseBackgroundColor(number & 2);
        text.setShowBorders(number & 16);
        break;
      case 63:
        color = OdCmEntityColor::fromIndex(int16_t(number));
        break;
      case 421:
        color = OdCmEntityColor(uint8_t(number >> 16), uint8_t(number >> 8), uint8_t(number));
        break;
      case 431:
        color.setNamesFromDictionaryKey(value.text());
        break;
      case 45:
        if (value.type == 1040) text.setBackgroundScaleFactor(value.real());
    }
  }
  text.setBackgroundFillColor(color);
}

static void takeBackgrounds(OdDbDatabase* drawing) {
  constexpr wchar_t application[] = L"ACAD";
  for (OdDbObjectId id : objectsOfClass(*drawing, OdDbMText::desc())) {
    OdResBufList data = open<OdDbMText>(id)->xData(application);
    const OdResBufList background = data.empty() ? data : takeNewerGroups(data, textBackground);
    if (background.empty()) continue;
    const auto text = open<OdDbMText>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    text->setXData(data);
    if (!text->backgroundFillOn()) takeBackground(*text, background);
  }
}

static const AtStart isSet([] { addDefaultContents(takeBackgrounds); });
