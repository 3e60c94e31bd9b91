// Texts that were written into files: whoever looks for them there may use another language by now.
#pragma once
#include "core/translation.h"

std::vector<OdString> inAllLanguages(const Text& text);
