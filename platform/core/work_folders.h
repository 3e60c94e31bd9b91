// Where works really lie, and which of the folders around them may hold a project.
#pragma once
#include <filesystem>
#include <vector>

#include "core/text.h"

std::filesystem::path placeOf(const OdString& file);
// The same, or below it. What is hidden there holds keys and settings.
bool liesIn(const std::filesystem::path& folder, const std::filesystem::path& file);
// Things of all kinds come together among the temporary files, in the home folder, in what holds it, in the folders
// that the desktop gives every user (downloads, documents …) and in that for unsaved work.
bool holdsAllKinds(const std::filesystem::path& folder);
// Programs put there what they open for a moment, like mail its attachments, and remove it as they end.
bool passesAway(const std::filesystem::path& file);
// What lies in it belongs together without a word from the user.
bool belongsTogether(const std::filesystem::path& folder);
// The file is a link, or lies in a linked folder there, perhaps from others: who opens it doesn't know where it is. The
// user's own links to whole folders lie among things of all kinds. Whoever works in a folder behind the same link
// knows.
bool isBehindLink(const OdString& file, const OdString& folder = {});
// Those that may hold its project, from its own outward: none beyond a disk, nor with things of all kinds.
std::vector<std::filesystem::path> possibleProjects(const std::filesystem::path& work);
// A folder keeps this when it is renamed or moved. No other has the same, and nobody can give it one: a copy of it, or
// what lies in its place later, has its own. Office servers may give others each time, and encrypted home folders know
// no time: there it is the path. Where a disk knows none, as at the top of most sticks and on many that Windows uses as
// well, it is the path on that disk; where the system doesn't tell disks apart, it holds until the program ends or the
// disk is taken out.
std::string numberOf(const std::filesystem::path& folder);
