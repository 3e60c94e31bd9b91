// Fields as files hold them: an object for the text, which owns one more for each part that is worked out.
#pragma once
#include "database/object.h"
#include "tables/field_text.h"

double checksum(const OdString& text);
void addChunks(OdResBufList& groups, const OdString& text, int part, int last);

// With all that it owns; empty when there is none. What its codes showed is known where that makes up the text.
FieldText storedField(OdDbObjectId id, const OdString& text);
// Of the text that it showed when it was stored; 0 when nobody knows.
double shownChecksum(OdDbObjectId id);
// Under a name of the object. The parts tell what the codes came to, so that programs without fields show it too.
OdDbObjectId storeField(OdDbObject& owner, const OdString& name, const std::vector<FieldPart>& parts,
                        const std::vector<OdDbObjectId>& objects, int moments = kAnyMoment);
