// Files that are read because a drawing, a list or a palette names them. Any command may let something of them out from
// then on: the user hears of each that he hasn't chosen himself before his next command, once for good for each drawing
// that he works on.
#pragma once
#include "core/translation.h"
#include "windows/named_files.h"

// Every way out of the user's hands, and into a drawing that may leave them, names the files that it takes something
// of: all but the ones that he has picked for it himself, by the places where they really lie and whatever he was told
// before. Somebody else may have named them, or led to them by a link. Of a drawing that is open here and changed only
// what was saved goes along: that is said of each.
OdString placesOf(const std::set<OdString>& files, const OdString& seenFrom, const std::set<OdString>& picked);
template <class... Others>  // which the text names first
void tellFiles(std::wstring_view what, const OdString& seenFrom, const std::set<OdString>& files,
               const std::set<OdString>& picked = {}, const Others&... others) {
  if (const OdString places = placesOf(files, seenFrom, picked); !places.empty()) kvutPrintf(what, others..., places);
}

// Whether the drawing of this file is open here with changes that the file lacks. The host knows.
extern bool (*hasUnsavedChanges)(const OdString& path);
inline constexpr Text savedState{7133008, L"as it was saved last, without its newest changes"};

// Those that a line has named since the last call count as told. False: there was nothing new.
bool tellReadFiles();
// Whoever lets the user choose a file, or type its name, says so: a link tells him what it leads to. Those among his
// settings and support files are his own.
void noteLinkTo(const OdString& chosen);
// He has chosen it for this work himself. That holds as long as the work is what he has made of it: others may put
// something else under its name.
void noteChosen(const NamedFile& named);
bool isOwnVersion(const std::string& contents);
void noteOwnVersion(const std::string& contents);
// Of a file that was written: a delivery may have brought links in place of folders, also among the user's own. Said
// once for each, for good.
void tellLinkedPlace(const OdString& written);
bool tellPassing(std::set<OdString> files);  // those that other programs may remove; false: there are none
// What he knows that another one reads, of these files.
void noteKnownToo(const Work& work, const Work& other, const std::set<OdString>& files);
// Of these, what he hasn't been told of a work for this reason. It counts as told from now on.
inline constexpr const wchar_t* standsIn = L"stands in";
std::set<OdString> takeUntold(const Work& work, const std::set<OdString>& files, const wchar_t* reason);
