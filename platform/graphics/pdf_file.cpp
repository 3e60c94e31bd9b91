#include "graphics/pdf_file.h"

#include <cstring>
#include <sstream>

#include "core/child_process.h"
#include "core/path.h"
#include "graphics/pixels.h"

enum { kDone, kUnreadable, kNeedsPassword };  // how the program ends
static constexpr double longest = 30;         // seconds

static ProgramAnswer ask(std::vector<std::string> words, const std::string& password) {
  const std::string program = programFolder() + "/pdfpages";
  words.insert(words.begin(), program);
  const ProgramAnswer answer = runAside(std::move(words), password, longest);
  if (answer.exitCode < 0 && !pathExists(visiblePath(program))) {
    kvutPrintf(L"\nPDF files cannot be read: %s is missing.", visiblePath(program));
  }
  return answer;
}

bool PdfFile::draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, bool) const {
  const auto harmful = harmful_.find(page);
  if (harmful != harmful_.end() && pixels.argb.size() >= harmful->second) return false;
  std::string layers;
  for (size_t i = 0; i < layers_.size(); ++i)
    layers += (i < layersOn.size() ? layersOn[i] : layers_[i].isOn) ? '1' : '0';
  const size_t size = pixels.argb.size() * sizeof pixels.argb[0];
  const ProgramAnswer drawn = ask(
      {path_, std::to_string(page), std::to_string(pixels.width), std::to_string(pixels.height), layers}, password_);
  if (drawn.exitCode < 0) harmful_[page] = pixels.argb.size();
  if (drawn.exitCode != kDone || drawn.text.size() != size) return false;
  std::memcpy(pixels.argb.data(), drawn.text.data(), size);
  return true;
}

static PasswordQuestion askPassword;
void setPasswordQuestion(PasswordQuestion question) { askPassword = std::move(question); }

namespace {
struct Known {
  std::weak_ptr<const PdfFile> file;
  FileStatus status;  // when it was read
  OdString password;
};
}  // namespace

std::shared_ptr<const PdfFile> openPdf(const OdString& path, const OdString& password) {
  static std::map<std::string, Known> files;
  const std::string native = nativePath(path);
  FileStatus status;
  if (!fileStatus(path, status) || status.isFolder) return nullptr;
  Known& known = files[native];
  const bool isSame = known.status.modified == status.modified && known.status.size == status.size;
  if (auto file = known.file.lock(); file && isSame) return file;
  OdString tried = password.empty() ? known.password : password;
  for (;;) {
    const ProgramAnswer told = ask({native}, utf8(tried));
    if (told.exitCode == kDone) {
      auto file = std::make_shared<PdfFile>();
      file->path_ = native, file->password_ = utf8(tried);
      std::istringstream lines(told.text);
      constexpr double inch = 72;
      for (std::string word, name; lines >> word;) {
        double width = 0, height = 0;
        bool isOn = false;
        if (word == "page" && lines >> width >> height) {
          const OdString number = formatText(L"%d", int(file->pages_.size()) + 1);
          file->pages_.push_back({number, {}, {width / inch, height / inch}});
        }
        if (word == "layer" && lines >> isOn && lines.get() && std::getline(lines, name)) {
          file->layers_.push_back({fromUtf8(name), isOn});
        }
      }
      if (file->pages_.empty()) return nullptr;  // damaged
      known = {file, status, tried};
      return file;
    }
    if (told.exitCode != kNeedsPassword || !askPassword || !askPassword(path, tried)) return nullptr;
  }
}
