// Why a name, a file or another answer can't be used. A script with --stop ends there.
#pragma once
#include "editor/output.h"

template <class... A>
void kvedRefuse(std::wstring_view reason, const A&... arguments) {
  kvedPrompt(formatText(reason, arguments...));
  noteRefusal();
}
