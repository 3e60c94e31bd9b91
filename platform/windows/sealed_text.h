// Texts that files keep only to recognise them: this user's programs can tell whether another text is the same, and
// whoever else gets the file learns nothing.
#pragma once
#include "core/text.h"

OdString sealed(const OdString& text, const OdString& place);  // equal texts look different elsewhere
OdString placeOfSeal(const OdString& seal);
bool isSealOf(const OdString& seal, const OdString& text);
