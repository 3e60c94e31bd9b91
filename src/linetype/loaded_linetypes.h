// The linetypes of the drawing by their names, and those of the standard file that it may load.
#pragma once
#include "core/text.h"
#include "database/id.h"

struct LinetypeDefinition;

// From the drawing, else loaded from a file. Null when there is none.
OdDbObjectId loadedLinetype(const OdString& name);
// All that match, without ByLayer and ByBlock.
void listLinetypes(const OdString& patterns);

// "~" means all. Typed patterns are separated by commas.
OdArray<OdString> linetypePatterns(const OdString& typed);
bool matchesAny(const OdString& name, const OdArray<OdString>& patterns);

// Into the drawing, in place of one of that name. Empty when that worked, else what is wrong, with the line.
OdString loadLinetype(const LinetypeDefinition& definition);
// The same without loading it.
OdString faultOf(const LinetypeDefinition& definition);
