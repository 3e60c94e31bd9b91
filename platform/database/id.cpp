#include "database/id.h"

#include "core/text.h"

constinit const OdDbObjectId OdDbObjectId::kNull;

OdDbHandle::OdDbHandle(const OdString& hex) : value_(std::wcstoull(hex.c_str(), nullptr, 16)) {}
OdString OdDbHandle::ascii() const { return formatText(L"%llX", value_); }
