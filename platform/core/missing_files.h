// Who remembers where a file is, or that it is missing, looks for it again in the next round: after REGEN, or when
// another drawing is worked on or gets its place. Many files are looked for beside a drawing.
#pragma once
#include <set>

#include "core/work.h"

int searchRound();  // from 1
void beginSearchRound();

// Whatever is drawn without its file says so: a page tells of it. Empty names are passed over.
void noteDrawnWithout(const OdString& file);
std::set<OdString> takeDrawnWithout();  // since the last call

// So does what shows something of a file.
void noteDrawnFrom(const OdString& file);
std::set<OdString> takeDrawnFrom();

// Whoever reads a file because a drawing, a list or a palette names it says so, and where it really lies: from then on
// any command may let something of it out. windows/read_files.h tells the user, once for each work that reads: without
// a path it is the one that is current by then.
void noteRead(const OdString& file, const Work& by);
using ReadFiles = std::set<std::pair<Work, OdString>>;
ReadFiles takeRead();                          // since the last call
void forgetReadBelow(const OdString& folder);  // copies of files that another line names

// So does what shows a file that has another size than before: it keeps its place, where that may no longer fit. Users
// are told between their commands.
void noteOtherSize(const OdString& file, const OdString& before, const OdString& now);
// And what shows a file that no longer has a layer that is off here: its contents may be on another one now.
void noteLostLayer(const OdString& file, const OdString& layer);
// And machines that only files of others name.
void noteUnasked(const OdString& machine);
bool tellChangedFiles();  // false: there was nothing to tell
