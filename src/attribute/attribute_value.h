// Reads and writes the value of an attribute or attribute definition, single-line or multiline.
#pragma once
#include <memory>

#include "core/text.h"

class OdDbMText;
class OdDbText;

std::unique_ptr<OdDbMText> linesOf(const OdDbText& attribute);  // copy of the multiline text; null if single-line
void setLines(OdDbText& attribute, std::unique_ptr<OdDbMText> lines);
OdString contentsOf(const OdDbText& attribute);  // with format codes if multiline
void setContents(OdDbText& attribute, const OdString& contents);
OdString inOneLine(const OdDbMText& lines);
OdString valueInOneLine(const OdDbText& attribute);  // for display in lists

OdString tagOf(const OdDbText& attribute);
