#include "windows/resources.h"

#include "core/path.h"

namespace {

struct Texts {
  std::vector<OdString> byNumber;  // empty = missing; never changed once read, so that pointers stay valid
  explicit Texts(const std::string& file) {
    std::string bytes;
    if (!readFile(visiblePath(file), bytes)) return;
    byNumber.resize(0x10000);
    for (size_t i = 0; i < bytes.size();) {
      const size_t end = std::min(bytes.find('\n', i), bytes.size()), tab = bytes.find('\t', i);
      if (tab < end) {
        const int number = std::atoi(bytes.c_str() + i);
        if (number > 0 && number < 0x10000) byNumber[size_t(number)] = plain({&bytes[tab + 1], end - tab - 1});
      }
      i = end + 1;
    }
  }

  static OdString plain(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] != '\\' || i + 1 == text.size()) {
        out += text[i];
        continue;
      }
      const char c = text[++i];
      out += c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c;
    }
    return fromUtf8(out);
  }
};

const Texts& english() {
  static const Texts texts(resourceFolder() + "/strings.en.tsv");
  return texts;
}

bool builtInOnly = false;

}  // namespace

static const wchar_t* find(const Texts& texts, int number, const wchar_t* builtIn) {
  if (builtInOnly || number <= 0 || size_t(number) >= texts.byNumber.size()) return builtIn;
  const OdString& text = texts.byNumber[size_t(number)];
  return text.empty() ? builtIn : text.c_str();
}

const wchar_t* LoadString(int number, const wchar_t* builtIn) { return find(english(), number, builtIn); }

const wchar_t* LoadKeywords(int number, const wchar_t* builtIn) {
  static const Texts keywords(resourceFolder() + "/keywords.en.tsv");
  return find(keywords, number, builtIn);
}

bool setLanguage(const char* language) {
  const std::string_view name = language ? language : "";
  if (name != "en" && name != "none") return false;
  builtInOnly = name == "none";
  return true;
}

const wchar_t* productName() { return L"Tarn"; }
