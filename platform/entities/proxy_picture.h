// The picture that a file carries of an entity, for programs that lack its class.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "database/id.h"

class OdDbDatabase;
class OdGiWorldDraw;

// Draws what it can make out; damaged or unknown parts are passed over. The drawing gives the layers and linetypes.
void drawProxyPicture(std::span<const uint8_t> picture, const OdDbDatabase* drawing, OdGiWorldDraw& draw);

// Layers and linetypes stand in it as their numbers in the tables of the drawing.
std::vector<OdDbObjectId> recordsOfPicture(std::span<uint8_t> picture, const OdDbDatabase& drawing);
// The numbers of those that stand for them in another drawing.
void leadPictureTo(std::span<const OdDbObjectId> records, std::span<uint8_t> picture, const OdDbDatabase& drawing);
