// What ATTEXT and its form for the command line write: one record for each reference with the attributes that a
// template names, or the references themselves in the form of drawing exchange files.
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

// What BL:LAYER tells of a reference inside a block.
enum class ExtractedLayer { kOwn, kOfOutermost };
// Says how much the file holds. False: it can't be written.
bool writeExtractRecords(const OdDbObjectIdArray& references, const ExtractTemplate& fields, bool commaDelimited,
                         ExtractedLayer layer, const OdString& path);
bool writeExtractObjects(const OdDbObjectIdArray& references, const OdString& path);

OdDbObjectIdArray allBlockReferences();  // of the drawing
