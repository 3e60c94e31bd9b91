// Finds linetypes in the drawing, and loads missing ones from the standard file.
#pragma once
#include "core/text.h"
#include "database/id.h"

struct LinetypeDefinition;

// Loads the linetype if it isn't in the drawing. Null if there is none.
OdDbObjectId loadedLinetype(const OdString& name);
// Lists all matching linetypes except ByLayer and ByBlock.
void listLinetypes(const OdString& patterns);

// Splits comma-separated patterns. "~" means all.
OdArray<OdString> linetypePatterns(const OdString& typed);
bool matchesAny(const OdString& name, const OdArray<OdString>& patterns);

// Adds the linetype to the drawing, replacing one of the same name. Returns an empty string, or an error message with
// the line.
OdString loadLinetype(const LinetypeDefinition& definition);
// Checks the definition without loading it; returns the same messages.
OdString faultOf(const LinetypeDefinition& definition);
