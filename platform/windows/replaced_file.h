// The question before a file is replaced. It names the one that is really there, wherever a linked folder leads.
#pragma once
#include "windows/message_box.h"

// The file as such questions name it, and that the current drawing shows it, where it does.
OdString replacedFile(const OdString& path);
// "%s" stands for its name. Nobody is asked where there is none.
bool mayReplace(const OdString& path, const wchar_t* question,
                const MessageVerbs& verbs = {L"Replace", L"Don't replace"});
