// The picture that a file carries of an entity, for programs that lack its class.
#pragma once
#include <cstdint>
#include <span>

class OdDbDatabase;
class OdGiWorldDraw;

// Draws what it can make out; damaged or unknown parts are passed over. The drawing gives the layers and linetypes.
void drawProxyPicture(std::span<const uint8_t> picture, const OdDbDatabase* drawing, OdGiWorldDraw& draw);
