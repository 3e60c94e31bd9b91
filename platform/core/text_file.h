// Reads and writes text files in all usual encodings.
#pragma once
#include "core/text.h"

enum class TextEncoding { kUtf8, kUtf8Marked, kUtf16, kUtf16BigEndian, kSystemPage };

// Detects the encoding: by the BOM, else UTF-8 if valid, else the system code page. Line ends become "\n".
bool readTextFile(std::wstring_view path, OdString& text, TextEncoding* encoding = nullptr);
// For settings and definitions, which may come from other people. Fails for huge files, as their many lines would take
// far more memory.
bool readListFile(std::wstring_view path, OdString& text, TextEncoding* encoding = nullptr);
// Whether the text survives a round trip through this encoding. False for binary files such as images and workbooks
// (they contain zeros), and for bytes that the system code page lacks (read as U+FFFD).
bool survivesEncoding(std::wstring_view text, TextEncoding encoding);
// Reads a file in order to append to it; a missing file counts as empty. Fails for a symbolic link, since writing would
// replace it with a copy of its target, and for binary files: both geodata and shape sources have the extension .shp.
bool readToAppend(std::wstring_view path, OdString& text, TextEncoding& encoding);
// Like readTextFile(), for bytes in memory; a single "\r" stays.
TextEncoding decodeText(const std::string& bytes, OdString& text);
// Writes the file atomically, by default with CR LF for "\n". Fails (ENOTSUP) if the system code page lacks a
// character: some of the other characters may have been misread from another code page, and converting to UTF-8 would
// make that permanent.
enum class LineEnds { kCrLf, kLf };
LineEnds lineEndsOf(std::string_view bytes);  // line ends of a file, to preserve them when it is written back
bool writeTextFile(std::wstring_view path, std::wstring_view text, TextEncoding encoding = TextEncoding::kUtf8,
                   LineEnds ends = LineEnds::kCrLf);
// Support files that other programs read, too: written in the system code page, with missing characters as \U+4F60. Any
// encoding can be read.
bool readSupportFile(std::wstring_view path, OdString& text);
bool readSupportBytes(std::wstring_view path, std::string& bytes);  // for binary support files; false for huge ones
bool writeSupportFile(std::wstring_view path, std::wstring_view text);
OdString fromUtf16(std::string_view bytes, bool bigEndian = false);
std::vector<OdString> linesOf(std::wstring_view text);  // without line ends; no empty line after the last "\n"
OdString asLine(std::wstring_view text);                // untrusted text as one line of limited length

// Code page for texts that don't name one. Depends on the user's language: "ANSI_1252" for most.
OdString systemCodePage();
void setSystemCodePage(const OdString& name);  // empty: the user's language decides again
std::string inCodePage(std::wstring_view text, std::wstring_view page, bool* complete = nullptr);
