// Confirmation before a file is overwritten. The message names the real file if the path contains symbolic links.
#pragma once
#include "windows/message_box.h"

// Path of the real file as shown in the question, with a note if the current drawing displays that file.
OdString replacedFile(const OdString& path);
// Asks whether to replace the file; "%s" in the question is its name. Returns true without asking if the file doesn't
// exist.
bool mayReplace(const OdString& path, const wchar_t* question,
                const MessageVerbs& verbs = {L"Replace", L"Don't replace"});
