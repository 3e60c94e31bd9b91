// Paths and file access. Commands use paths with drive letters, backslashes and case-insensitive names; this module
// maps them to the real file system. Open every file through it: std::ifstream in(nativePath(path)).
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "core/text.h"

// Converts to a path of the operating system. "C:\…" and "\…" are relative to the root folder ("/" unless set), a
// relative path to the current folder. A name that doesn't exist as spelled is looked up regardless of case. If there
// is no match, it stays as typed, so that the file can be created.
std::string nativePath(std::wstring_view path);
OdString visiblePath(std::string_view nativePath);  // "/home/a/b.dxf" → "C:\home\a\b.dxf"; nativePath() accepts both
std::string programFolder();
// Read-only files that are installed with the program: texts, linetypes, patterns, fonts. No separator at the end.
const std::string& resourceFolder();

// Text operations; "/" counts as "\". Only absolutePath() accesses the disk, for the current folder.
OdString fileName(std::wstring_view path);                                    // "b.dxf"
OdString folderOf(std::wstring_view path);                                    // "C:\a"; "C:\" for "C:\b.dxf"
OdString fileExtension(std::wstring_view path);                               // ".dxf" with the dot, or empty
OdString withoutExtension(std::wstring_view path);                            // "C:\a\b"
OdString withExtension(std::wstring_view path, std::wstring_view extension);  // replaces it; the dot is optional
OdString joinPath(std::wstring_view folder, std::wstring_view name);          // returns `name` if that is absolute
OdString absolutePath(std::wstring_view path);  // with drive letter; resolves "." and ".."
bool isAbsolutePath(std::wstring_view path);
bool isSamePath(std::wstring_view a, std::wstring_view b);
// "..\x" or ".\x"; empty if they are on different drives.
OdString relativePath(std::wstring_view fromFolder, std::wstring_view to);

// File operations. On failure they return false and change nothing.
bool pathExists(std::wstring_view path);
OdString freePath(const OdString& path);  // the path itself if it is free, else "notes 2.txt" and so on
bool fileExists(std::wstring_view path);  // false for a folder
bool folderExists(std::wstring_view path);
bool isWritable(std::wstring_view path);                      // for a missing file: whether it could be created
bool moveFile(std::wstring_view from, std::wstring_view to);  // never overwrites a file
bool removeFile(std::wstring_view path);
extern bool keepsFiles;  // nothing is removed, as another process still needs it
bool createFolder(std::wstring_view path);  // with its parents; true if it exists already
bool removeFolder(std::wstring_view path);  // only if it is empty
OdString currentFolder();
OdString expandEnvironment(std::wstring_view path);    // replaces %NAME% with its value; unknown names stay
OdString temporaryFolder();                            // ends with "\"
OdString makeTemporaryFile(std::wstring_view prefix);  // creates an empty file

struct FileStatus {
  uint64_t size = 0;
  int64_t created = 0, modified = 0, accessed = 0;  // seconds since 1970
  bool isFolder = false, isReadOnly = false, isHidden = false;
  int64_t modifiedNanoseconds = 0;  // same time as `modified`, to detect quick changes
};
bool fileStatus(std::wstring_view path, FileStatus& status);

bool readFile(std::wstring_view path, std::string& bytes);  // fails for a pipe, which could block forever
// Less at the end of the file.
bool readFilePart(std::wstring_view path, uint64_t from, size_t size, std::string& bytes);
