// The text form in which drawings hold the bodies of regions: numbered records of faces, loops, edges and curves.
#pragma once
#include "solids/region.h"

std::string bodyText(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane);
std::string binaryBody(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane);
// Of either form. Planar faces only; false for anything else and for damaged bodies.
bool facesOfBody(const std::string& body, std::vector<OdDbRegion::Loop>& loops, OdGePlane& plane);

// In a drawing the lines stand in groups of their own, with each letter changed for another.
void writeBodyText(OdDbDxfFiler& filer, const std::string& text);
// Also a binary one, which is a single group. The name is the one under which newer files keep it elsewhere.
std::string readBody(OdDbDxfFiler& filer, OdString* name = nullptr);
