// Error messages for rejected input, such as a name or file that can't be used. A script run with --stop ends there.
#pragma once
#include "editor/output.h"

void printRefusal(const OdString& reason);  // after Esc, reports the interruption instead
template <class... A>
void kvedRefuse(std::wstring_view reason, const A&... arguments) {
  printRefusal(formatText(reason, arguments...));
}
