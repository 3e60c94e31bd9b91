#include "core/translation.h"

static Translator translator = nullptr;

void setTranslator(Translator other) { translator = other; }

const wchar_t* translated(int number, const wchar_t* english) {
  return translator ? translator(number, english) : english;
}
