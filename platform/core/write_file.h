// Writes and copies files safely: nothing is lost if that fails, or if another program changes the file meanwhile.
#pragma once
#include <functional>
#include <string>

#include "core/path.h"

// Writes a file atomically, even if the power fails: the old file stays until the new one is on the disk. It is then
// kept under the name `backup`, if one is given and that is possible. On failure errno contains the reason. By default
// a symbolic link is replaced with the file, as it may have come with a folder and lead anywhere. Use kFollowed for
// files that were read through one of the user's own links.
enum class Links { kReplaced, kFollowed };
bool writeFile(std::wstring_view path, std::string_view bytes, std::wstring_view backup = {},
               Links links = Links::kReplaced);

// Copies a file. On failure it returns false and changes nothing.
bool copyFile(std::wstring_view from, std::wstring_view to, bool failIfExists = false);

// Records the state of the file as known to the user, and returns whether it exists. Call it before asking the user
// whether to overwrite, and before reading a file that is to be written back. Until the command ends, a file that
// another program puts there is neither replaced nor removed: that fails (errno: EEXIST).
bool noteExistingFile(std::wstring_view path);
bool isKnownToUser(const std::string& nativePath);  // also true if the file no longer exists
void noteWritten(const std::string& nativePath);    // written by the user's own command
void forgetKnownFiles();

// Files that may be huge --------------------------------------------------------------------------------------

// Like writeFile(), but `fill` writes the contents piece by piece and calls `goesOn` regularly. It may still run after
// the user has given up a disk that doesn't respond, so it must own everything it uses.
using GoesOn = std::function<bool()>;
bool fillFile(std::wstring_view path, const std::function<bool(int file, const GoesOn& goesOn)>& fill,
              const GoesOn& goesOn);
// For files that may be huge, such as sparse files of many gigabytes from a small archive: calls `goesOn` regularly. If
// that returns false, the copy is cancelled and nothing has changed.
bool copyFile(std::wstring_view from, std::wstring_view to, bool failIfExists, const GoesOn& goesOn);
