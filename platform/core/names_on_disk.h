// How paths are stored on the disk: helpers of path.h, find_files.h and write_file.h.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "core/text.h"

class CancelToken;
struct stat;

namespace paths {

inline bool isSeparator(wchar_t c) { return c == L'\\' || c == L'/'; }
bool hasDrive(std::wstring_view path);
// Splits a path into names and resolves "." and "..". Leading ".." of a relative path are kept.
std::vector<OdString> segments(std::wstring_view path, bool absolute);

// File names on disk may contain any bytes. Bytes that aren't valid text, or would read as part of a path, are mapped
// to unused code points from 0x10FE00 on. The mapping is reversible, so each name leads back to its own file, even
// after it was saved in a drawing.
OdString textOfName(std::string_view bytes);
std::string bytesOfName(OdString name);
OdString textOfPath(std::string_view native, wchar_t separator);

// The remaining functions take native paths. False if the disk doesn't respond.
bool look(const std::string& native, struct stat& status);
bool exists(const std::string& native);
bool isLocked(const std::string& native);  // read-only for everybody
// Reads a part of a regular file, or less at its end.
bool readNative(const std::string& native, std::string& bytes, const CancelToken& isCancelled, uint64_t from = 0,
                size_t most = SIZE_MAX);

// All names in a folder, by their text regardless of case. Cached until the folder changes, since a drawing may refer
// to a hundred missing files in a folder of thousands.
using Spellings = std::map<OdString, std::set<std::string>, LessNoCase>;
std::shared_ptr<const Spellings> spellingsIn(const std::string& folder);
// The entry of a folder that matches the name regardless of case and composition, or the name itself if there is none.
std::string spelled(const std::string& folder, const OdString& name, bool& isThere);

}  // namespace paths
