// Conversion of header values to text. DXF stores settings that its header lacks as text in a dictionary.
#pragma once
#include "database/header_variables.h"

constexpr const wchar_t* settingDictionaryName = L"AcDbVariableDictionary";

OdString settingText(const OdResBuf& value);
OdResBuf settingValue(HeaderKind kind, const OdString& text);
