#include "core/text_file.h"

#include <cerrno>
#include <filesystem>

#include "core/code_page.h"
#include "core/path.h"
#include "core/write_file.h"

static OdString& chosenPage() {
  static OdString page;
  return page;
}
// The code page that programs on other systems use for plain text in the user's language.
OdString systemCodePage() {
  if (!chosenPage().empty()) return chosenPage();
  const OdString page = codePageOfLanguage();
  return page == L"ANSI_936" ? OdString(L"GB18030") : page;  // superset of ANSI_936 with the rare characters
}
void setSystemCodePage(const OdString& name) { chosenPage() = name; }

OdString fromUtf16(std::string_view bytes, bool bigEndian) {
  OdString text;
  const auto unit = [&](size_t i) {
    const uint8_t a = uint8_t(bytes[i]), b = uint8_t(bytes[i + 1]);
    return uint32_t(bigEndian ? a << 8 | b : b << 8 | a);
  };
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
    uint32_t c = unit(i);
    const bool pair =
        c >= 0xD800 && c < 0xDC00 && i + 3 < bytes.size() && unit(i + 2) >= 0xDC00 && unit(i + 2) < 0xE000;
    if (pair) {
      c = 0x10000 + ((c - 0xD800) << 10) + unit(i + 2) - 0xDC00;
      i += 2;
    }
    text += wchar_t(c);
  }
  return text;
}

static std::string toUtf16(std::wstring_view text, bool bigEndian) {
  std::string bytes;
  const auto put = [&](uint32_t unit) {
    const char low = char(unit), high = char(unit >> 8);
    bytes += bigEndian ? high : low;
    bytes += bigEndian ? low : high;
  };
  put(0xFEFF);
  for (wchar_t w : text) {
    const uint32_t c = uint32_t(w);
    if (c < 0x10000)
      put(c);
    else {
      put(0xD800 + ((c - 0x10000) >> 10));
      put(0xDC00 + ((c - 0x10000) & 0x3FF));
    }
  }
  return bytes;
}

static TextEncoding decodeLines(const std::string& bytes, OdString& text) {
  const TextEncoding found = decodeText(bytes, text);
  std::replace(text.begin(), text.end(), L'\r', L'\n');
  return found;
}

template <class Read>
static bool readLines(Read read, std::wstring_view path, OdString& text, TextEncoding* encoding) {
  std::string bytes;
  if (!read(path, bytes)) return false;
  const TextEncoding found = decodeLines(bytes, text);
  if (encoding) *encoding = found;
  return true;
}
bool readTextFile(std::wstring_view path, OdString& text, TextEncoding* encoding) {
  return readLines(readFile, path, text, encoding);
}
bool readListFile(std::wstring_view path, OdString& text, TextEncoding* encoding) {
  return readLines(readSupportBytes, path, text, encoding);
}

bool survivesEncoding(std::wstring_view text, TextEncoding encoding) {
  return text.find(L'\0') == text.npos && (encoding != TextEncoding::kSystemPage || text.find(L'\xFFFD') == text.npos);
}

bool readToAppend(std::wstring_view path, OdString& text, TextEncoding& encoding) {
  std::error_code error;
  if (std::filesystem::is_symlink(nativePath(path), error)) {
    errno = ELOOP;
    return false;
  }
  if (!noteExistingFile(path)) return true;
  if (!readListFile(path, text, &encoding)) return false;
  if (survivesEncoding(text, encoding)) return true;
  text.clear();
  errno = EILSEQ;
  return false;
}

TextEncoding decodeText(const std::string& bytes, OdString& text) {
  TextEncoding found = TextEncoding::kUtf8;
  if (bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF")) {
    found = bytes[0] == '\xFF' ? TextEncoding::kUtf16 : TextEncoding::kUtf16BigEndian;
    text = fromUtf16(std::string_view(bytes).substr(2), found == TextEncoding::kUtf16BigEndian);
  } else if (bytes.starts_with("\xEF\xBB\xBF")) {
    found = TextEncoding::kUtf8Marked;
    text = fromUtf8(std::string_view(bytes).substr(3));
  } else {
    text = fromUtf8(bytes);
    if (utf8(text) != bytes) {  // not valid UTF-8
      found = TextEncoding::kSystemPage;
      text = CodePage(systemCodePage()).decode(bytes);
    }
  }
  text.replace(L"\r\n", L"\n");
  text.erase(text.find_last_not_of(L'\x1A') + 1);  // old editors end files with Ctrl+Z
  return found;
}

std::string inCodePage(std::wstring_view text, std::wstring_view page, bool* complete) {
  const CodePage encoder(page);
  std::string bytes;
  if (complete) *complete = true;
  for (wchar_t c : text) {
    if (encoder.encode(c, bytes)) continue;
    bytes += '?';
    if (complete) *complete = false;
  }
  return bytes;
}

LineEnds lineEndsOf(std::string_view bytes) { return bytes.find('\r') == bytes.npos ? LineEnds::kLf : LineEnds::kCrLf; }

static OdString withLineEnds(std::wstring_view plain, LineEnds ends) {
  OdString text = plain;
  text.replace(L"\r\n", L"\n");
  if (ends == LineEnds::kCrLf) text.replace(L"\n", L"\r\n");
  return text;
}

// In chunks: copying hundreds of megabytes at once takes seconds.
static std::string linesInUtf8(std::wstring_view plain, LineEnds ends) {
  constexpr size_t some = 1 << 16;
  std::string bytes;
  bytes.reserve(plain.size() + plain.size() / 16);
  for (size_t at = 0, end = 0; at < plain.size(); at = end) {
    end = plain.find(L'\n', std::min(at + some, plain.size()));
    end = end == plain.npos ? plain.size() : end + 1;
    bytes += utf8(withLineEnds(plain.substr(at, end - at), ends));
  }
  return bytes;
}

bool writeTextFile(std::wstring_view path, std::wstring_view plain, TextEncoding encoding, LineEnds ends) {
  if (encoding == TextEncoding::kUtf8) return writeFile(path, linesInUtf8(plain, ends));
  if (encoding == TextEncoding::kUtf8Marked) return writeFile(path, "\xEF\xBB\xBF" + linesInUtf8(plain, ends));
  const OdString text = withLineEnds(plain, ends);
  switch (encoding) {
    case TextEncoding::kUtf16:
      return writeFile(path, toUtf16(text, false));
    case TextEncoding::kUtf16BigEndian:
      return writeFile(path, toUtf16(text, true));
    case TextEncoding::kSystemPage: {
      bool complete;
      const std::string bytes = inCodePage(text, systemCodePage(), &complete);
      if (complete) return writeFile(path, bytes);
      errno = ENOTSUP;
      return false;
    }
    default:
      return false;
  }
}

bool readSupportBytes(std::wstring_view path, std::string& bytes) {
  // The file may have come with a drawing, and is read whenever a name is looked up.
  constexpr uint64_t most = 16 << 20;
  FileStatus status;
  if (fileStatus(path, status) && status.size > most) {
    errno = EFBIG;
    return false;
  }
  return readFile(path, bytes);
}

bool readSupportFile(std::wstring_view path, OdString& text) {
  std::string bytes;
  if (!readSupportBytes(path, bytes)) return false;
  OdString stored;
  decodeLines(bytes, stored);
  text.clear();
  for (size_t i = 0; i < stored.size();) {
    if (stored[i] != L'\\' || !takeUnicodeEscape(stored, i, text)) text += stored[i++];
  }
  return true;
}

bool writeSupportFile(std::wstring_view path, std::wstring_view text) {
  const CodePage page(windowsPage(systemCodePage()));
  std::string bytes;
  for (size_t i = 0; i < text.size(); ++i) {
    const wchar_t c = text[i];
    OdString other;
    size_t end = i;
    const bool isReadAsOther = c == L'\r' || takeUnicodeEscape(text, end, other);
    if (c == L'\n') bytes += '\r';
    if (c < 128 && !isReadAsOther) {
      bytes += char(c);
    } else if (isReadAsOther || !page.encode(c, bytes)) {
      appendUnicodeEscape(c, bytes);
    }
  }
  return writeFile(path, bytes);
}

OdString asLine(std::wstring_view text) {
  constexpr size_t longest = 1 << 16;  // limit, so that the file stays readable
  OdString line(text.substr(0, longest));
  for (wchar_t& c : line)
    if (c == L'\n' || c == L'\r') c = L' ';
  return line;
}

std::vector<OdString> linesOf(std::wstring_view text) {
  std::vector<OdString> lines;
  for (size_t i = 0; i < text.size();) {
    const size_t end = std::min(text.find(L'\n', i), text.size());
    std::wstring_view line = text.substr(i, end - i);
    if (!line.empty() && line.back() == L'\r') line.remove_suffix(1);
    lines.emplace_back(line);
    i = end + 1;
  }
  return lines;
}
