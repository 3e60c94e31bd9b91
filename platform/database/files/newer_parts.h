// What the .dwg files for other programs change about a drawing, as their version is an old one.
#pragma once
#include <map>

#include "core/text.h"

class KeptObject;
class OdDbDatabase;

// By kinds, in words: "3 multileaders become texts and lines". Only what shows or what this program works with counts,
// not styles and settings that newer programs put into each drawing.
std::map<OdString, OdString> newerParts(OdDbDatabase& drawing);

// Exact colors, transparency, color gradients, backgrounds of texts: version 2000 lacks them, 2004 holds them.
bool hasNewerLooks(const KeptObject& object);
