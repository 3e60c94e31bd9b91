// Captions of dialogs in the chosen language.
#pragma once
#include "core/text.h"

// "&Name:" becomes "名称(&N):" when resources/strings.zh.tsv has a row that begins with "Name" instead of a number.
OdString translatedCaption(const OdString& caption);
// Changes with the language: what was made of translated texts is out of date then.
const void* languageInUse();
