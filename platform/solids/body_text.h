// Converts regions to and from the records in which drawings store them: faces, loops, edges and curves.
#pragma once
#include "solids/region.h"

std::string bodyText(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane);
std::string binaryBody(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane);
// Reads both forms. False for damaged bodies, and for all that have other than planar faces.
bool facesOfBody(const std::string& body, std::vector<OdDbRegion::Loop>& loops, OdGePlane& plane);

// The data of a body after it was moved, rotated or scaled uniformly: only the transformation in them is replaced.
// Empty if that isn't possible.
std::string movedBody(const std::string& data, const OdGeMatrix3d& by);

// Drawings store the text in groups, with each letter replaced by another.
void writeBodyText(OdDbDxfFiler& filer, const std::string& text);
// Also reads binary bodies, which are a single group. `name` identifies a body that newer files store in another
// section.
std::string readBody(OdDbDxfFiler& filer, OdString* name = nullptr);
