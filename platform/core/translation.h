// The texts of this folder in the user's language. windows/resources.h reads the translations and answers.
#pragma once

using Translator = const wchar_t* (*)(int number, const wchar_t* english);
void setTranslator(Translator translator);

const wchar_t* translated(int number, const wchar_t* english);
