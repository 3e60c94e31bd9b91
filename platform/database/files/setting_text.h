// Header values as text: DXF keeps those that have no place in its header in a dictionary of texts.
#pragma once
#include "database/header_variables.h"

constexpr const wchar_t* settingDictionaryName = L"AcDbVariableDictionary";

OdString settingText(const OdResBuf& value);
OdResBuf settingValue(HeaderKind kind, const OdString& text);
