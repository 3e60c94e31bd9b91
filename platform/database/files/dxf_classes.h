// Which class stands behind an object of a file or list.
#pragma once
#include <span>
#include <string_view>

#include "database/filer.h"

// By the last class that the groups name; by type and flags where they name none. Null for an unknown class.
const OdRxClass* classOfGroups(std::wstring_view type, std::span<const DxfItem> groups);
