// Functions of later folders that the database needs. It can't include their headers.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "core/text.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbDatabase;
class OdDbDxfFiler;
class OdDbIdMapping;
class OdDbObject;
struct LinesApart;
namespace OdDb {
enum DwgVersion : int;
}

// ---- entities ----

OdGeExtents3d extentsOf(OdDbObjectId block);
// Simpler replacements for an entity whose class the file version lacks, such as lines and arcs for a multiline or a
// polyline for an ellipse. Empty if there are none.
using IsTypeHeld = std::function<bool(std::wstring_view type)>;
std::vector<std::unique_ptr<OdDbObject>> olderForm(const OdDbObject& entity, const IsTypeHeld& isHeld);
// Graphics of an entity for programs that don't know its class. See entities/proxy_picture.h.
std::vector<uint8_t> pictureForOthers(const OdDbObject& entity, bool isWide);
// Before 2018 each column of a multiline text is stored as a text of its own. The first one refers to the others by
// handles starting at nextHandle. Empty for texts without columns.
std::vector<std::unique_ptr<OdDbObject>> columnsApart(const OdDbObject& entity, uint64_t nextHandle);
// Number of a shape in its shape file, which .dwg files store instead of the name.
struct ShapeNumber {
  int number = 0;
  OdDbObjectId style;
  OdString name;
};
ShapeNumber numberOfShape(const OdDbObject& entity);
// Thumbnails: since version 2013 .dwg files have PNG files instead of packed bitmaps. Empty for unreadable ones; the
// second function returns other data unchanged.
std::vector<uint8_t> pngFromPacked(const std::vector<uint8_t>& bitmap);
std::vector<uint8_t> packedFromPng(std::vector<uint8_t> picture);

// ---- blocks ----

LinesApart linesApart(const OdDbObject& object);
// Creates the block of a standard arrowhead (index 1 to 19) if the drawing lacks it.
OdDbObjectId makeArrowBlock(int arrowhead, OdDbDatabase* database);
// The tag of an attribute definition; empty for other objects. When objects are copied from another drawing and use an
// existing block there, data for a part has to refer to the part with the same name, such as the attribute with a
// balloon's number.
OdString nameInBlock(const OdDbObject& part);

// ---- annotation ----

void followReferences(const OdDbDatabase& drawing);
// Makes objects in model space show their representation for the scale.
void showModelSpaceAt(OdDbDatabase& drawing, OdDbObjectId scale);
void adaptMetricScales(OdDbDatabase& drawing);  // see annotation/metric_scales.h

// ---- solids ----

// Whether the version could only store the entity without its essential contents.
bool losesContents(const OdDbObject& entity, OdDb::DwgVersion version);
// Writes what .dwg files store beside the body of a solid or region: its centre and isolines of its curved faces.
void writeWires(OdDbDxfFiler& filer, const OdDbObject& entity);

// ---- services ----

// Moves the drawing's own objects to other layers, but not those of its external references.
void moveOwnToLayers(const OdDbDatabase& drawing, const OdDbIdMapping& layers);
OdString ownLinetypeFile();
OdString searchSupportFolders(const OdString& name, const OdDbDatabase* drawing);
// Searches only folders of the user and of the program, since a drawing's folder may contain other people's
// files with common names.
OdString searchSettingsFolders(const OdString& name);
