// Converts fields to and from the objects that files contain: one object for the text, which owns one for each
// evaluated code.
#pragma once
#include "database/object.h"
#include "tables/field_text.h"

double checksum(const OdString& text);
void addChunks(OdResBufList& groups, const OdString& text, int part, int last);

// Reads a field with all its children; empty if there is none. The last results of the codes are also known if they
// make up `text`.
FieldText storedField(OdDbObjectId id, const OdString& text);
// Checksum of the text that was shown when the field was stored; 0 if unknown.
double shownChecksum(OdDbObjectId id);
// Stores the field under `name` in the extension dictionary of `owner`. Includes the results of the codes, so that
// programs that can't evaluate fields show them.
OdDbObjectId storeField(OdDbObject& owner, const OdString& name, const std::vector<FieldPart>& parts,
                        const std::vector<OdDbObjectId>& objects, int moments = kAnyMoment);
