#include "graphics/pdf_file.h"

#include <dlfcn.h>

#include <map>

#include "core/path.h"

static PdfReader reader() {
  static const PdfReader loaded = [] {
    void* library = dlopen((programFolder() + "/libpdfpages.so").c_str(), RTLD_NOW | RTLD_LOCAL);
    auto* read = library ? reinterpret_cast<PdfReader>(dlsym(library, "readPdf")) : nullptr;
    if (!read) kvutPrintf(L"\nPDF files can't be read: %s", dlerror());
    return read;
  }();
  return loaded;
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
  if (!fileStatus(path, status) || status.isFolder || !reader()) return nullptr;
  Known& known = files[native];
  const bool isSame = known.status.modified == status.modified && known.status.size == status.size;
  if (auto file = known.file.lock(); file && isSame) return file;
  OdString tried = password.empty() ? known.password : password;
  for (;;) {
    bool needsPassword = false;
    std::shared_ptr<const PdfFile> file(reader()(native.c_str(), utf8(tried).c_str(), needsPassword));
    if (file && file->pageCount() < 1) return nullptr;  // damaged
    if (file) known = {file, status, tried};
    if (file || !needsPassword || !askPassword || !askPassword(path, tried)) return file;
  }
}
