// Files that are read because a drawing, a list or a palette names them. Any command may let something of them out from
// then on: the user hears of each that he hasn't chosen himself, once for good, before his next command.
#pragma once
#include "windows/named_files.h"

// Those that a line has just named count as told. False: there was nothing new.
bool tellReadFiles(const std::set<OdString>& justNamed = {});
void noteTold(const NamedFile& named);                       // he has chosen it himself
void noteToldToo(const Work& work, const NamedFile& named);  // if he knows that the other one reads it
// Of these, what he hasn't been told of a work for this reason. It counts as told from now on.
std::set<OdString> takeUntold(const Work& work, const std::set<OdString>& files, const wchar_t* reason);
