// Text files in any of the usual encodings: read as plain lines, written as they were or as told.
#pragma once
#include "core/text.h"

enum class TextEncoding { kUtf8, kUtf8Marked, kUtf16, kUtf16BigEndian, kSystemPage };

// Line ends become "\n". Without a mark at the start it is UTF-8, or else the system code page.
bool readTextFile(std::wstring_view path, OdString& text, TextEncoding* encoding = nullptr);
// Of settings and definitions, which others may send. False for huge ones: their many lines take far more memory.
bool readListFile(std::wstring_view path, OdString& text, TextEncoding* encoding = nullptr);
// Whether it can be written again as it was read. Pictures and workbooks hold zeros; 0xFFFD stands for bytes that the
// system code page doesn't know.
bool comesBack(std::wstring_view text, TextEncoding encoding);
// A file that grows: nothing while there is none. False for a link, which the longer file would take the place of, with
// all that the link leads to in it, and for what is no text: geodata are called .shp as shapes are.
bool readToAddTo(std::wstring_view path, OdString& text, TextEncoding& encoding);
TextEncoding decodeText(const std::string& bytes, OdString& text);  // of what was read already; a lone "\r" stays
// "\n" becomes CR LF unless it is to stay. Whole or not at all. False (ENOTSUP) for letters that the system code page
// lacks: the others may be misread ones of another page, and as UTF-8 these would be all that is left.
enum class LineEnds { kCrLf, kLf };
LineEnds lineEndsOf(std::string_view bytes);  // of a file: it keeps them when it is written again
bool writeTextFile(std::wstring_view path, std::wstring_view text, TextEncoding encoding = TextEncoding::kUtf8,
                   LineEnds ends = LineEnds::kCrLf);
// Support files that other programs read too: in the system code page, what that lacks as \U+4F60. Reading takes any
// encoding.
bool readSupportFile(std::wstring_view path, OdString& text);
bool readSupportBytes(std::wstring_view path, std::string& bytes);  // of one that holds no text; false for huge ones
bool writeSupportFile(std::wstring_view path, std::wstring_view text);
OdString fromUtf16(std::string_view bytes, bool bigEndian = false);
std::vector<OdString> linesOf(std::wstring_view text);  // without their ends; a last empty line doesn't count
OdString asLine(std::wstring_view text);                // a text of somebody else brings neither lines nor megabytes

// The code page of texts that name none: that of the user's language, "ANSI_1252" for most.
OdString systemCodePage();
void setSystemCodePage(const OdString& name);  // empty: that one again
std::string inCodePage(std::wstring_view text, std::wstring_view page, bool* complete = nullptr);
