// The value of an attribute or of its definition, with one line or several.
#pragma once
#include <memory>

#include "core/text.h"

class OdDbMText;
class OdDbText;

std::unique_ptr<OdDbMText> linesOf(const OdDbText& attribute);  // a copy; null for a single line
void setLines(OdDbText& attribute, std::unique_ptr<OdDbMText> lines);
OdString contentsOf(const OdDbText& attribute);  // with the format codes of several lines
void setContents(OdDbText& attribute, const OdString& contents);
OdString inOneLine(const OdDbMText& lines);
OdString valueInOneLine(const OdDbText& attribute);  // as lists show it

OdString tagOf(const OdDbText& attribute);
