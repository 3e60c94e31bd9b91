// Converts regions to and from the records in which drawings store them: faces, loops, edges and curves.
#pragma once
#include "solids/region.h"

std::string bodyText(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane);
std::string binaryBody(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane);
// Reads both forms. False for damaged bodies, and for all that have other than planar faces.
bool facesOfBody(const std::string& body, std::vector<OdDbRegion::Loop>& loops, OdGePlane& plane);

// The same data with another transformation, for a body that was only moved, turned or scaled evenly. Empty if the form
// doesn't allow it.
std::string movedBody(const std::string& data, const OdGeMatrix3d& by);

// Drawings store the text in groups, with each letter replaced by another.
void writeBodyText(OdDbDxfFiler& filer, const std::string& text);
// Also reads binary bodies, which are a single group. `name` identifies a body that newer files store in another
// section.
std::string readBody(OdDbDxfFiler& filer, OdString* name = nullptr);
