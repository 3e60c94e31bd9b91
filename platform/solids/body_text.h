// The text form in which drawings hold the bodies of regions: numbered records of faces, loops, edges and curves.
#pragma once
#include "solids/region.h"

std::string bodyText(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane);
// Planar faces only; false for anything else and for damaged text.
bool facesOfBody(const std::string& text, std::vector<OdDbRegion::Loop>& loops, OdGePlane& plane);

// In a drawing the lines stand in groups of their own, with each letter changed for another.
void writeBodyText(OdDbDxfFiler& filer, const std::string& text);
std::string readBodyText(OdDbDxfFiler& filer);
