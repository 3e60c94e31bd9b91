// The files of ATTEXT: one record for each block reference with the fields of a template, or the references in DXF
// format.
#pragma once
#include "core/text.h"
#include "database/id.h"

enum class ExtractForm { kCommaDelimited = 1, kSpaceDelimited, kExchange };

// A line of the template: BL:NAME C015000 is a text of 15 characters, PRICE N010002 a number with 2 decimals. C:QUOTE
// and C:DELIM choose the signs around and between the fields.
struct ExtractField {
  OdString line, name, control;
  bool isNumber = true, isValid = false;
  int width = 0, decimals = 0;
};
using ExtractTemplate = OdArray<ExtractField>;
ExtractTemplate parseExtractTemplate(const OdString& path);
bool validateExtractTemplate(const ExtractTemplate& fields, OdString& message);

// The value of BL:LAYER for nested references.
enum class ExtractedLayer { kOwn, kOfOutermost };
// Reports the number of records. False: the file can't be written.
bool writeExtractRecords(const OdDbObjectIdArray& references, const ExtractTemplate& fields, bool commaDelimited,
                         ExtractedLayer layer, const OdString& path);
bool writeExtractObjects(const OdDbObjectIdArray& references, const OdString& path);

OdDbObjectIdArray allBlockReferences();  // of the current drawing
