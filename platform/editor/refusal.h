// Why a name, a file or another answer can't be used. A script with --stop ends there.
#pragma once
#include "editor/output.h"

void tellRefusal(const OdString& reason);  // what Esc has ended says so instead
template <class... A>
void kvedRefuse(std::wstring_view reason, const A&... arguments) {
  tellRefusal(formatText(reason, arguments...));
}
