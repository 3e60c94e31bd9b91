// Cached graphics that a file contains for an entity of an unknown class (proxy), so that it can be shown without that
// class.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "database/id.h"

class OdDbDatabase;
class OdGiWorldDraw;

// Draws the records that it understands; skips damaged and unknown ones. `drawing` provides the layers and linetypes.
void drawProxyPicture(std::span<const uint8_t> picture, const OdDbDatabase* drawing, OdGiWorldDraw& draw);

// The layers and linetypes used by the graphics, which refer to them by their index in the drawing's tables.
std::vector<OdDbObjectId> recordsOfPicture(std::span<uint8_t> picture, const OdDbDatabase& drawing);
// After copying the graphics to another drawing: replaces the indexes by those of `records` there.
void remapRecords(std::span<const OdDbObjectId> records, std::span<uint8_t> picture, const OdDbDatabase& drawing);
