#include "packages/archive.h"

#include <dlfcn.h>
#include <unistd.h>
#include <zip.h>

#include "core/path.h"
#include "core/translation.h"
#include "core/user_break.h"
#include "core/write_file.h"
#include "core/writing_failed.h"

static bool isNameInside(std::wstring_view name) {
  if (name.empty() || name.front() == L'/' || name.front() == L'\\' || name.find(L':') != name.npos) return false;
  for (size_t start = 0; start <= name.size();) {
    const size_t end = std::min(name.find_first_of(L"/\\", start), name.size());
    if (name.substr(start, end - start) == L"..") return false;
    start = end + 1;
  }
  return true;
}

// Loads the library when the first archive is opened: its dependencies would take a tenth of the program's start.
static void* zipFunction(const char* name) {
  static void* const library = dlopen("libzip.so.4", RTLD_LAZY | RTLD_LOCAL);
  void* found = library ? dlsym(library, name) : nullptr;
  if (!found) throw std::runtime_error("the library libzip.so.4 is missing, or another version of it");
  return found;
}
#define ZIP(function) reinterpret_cast<decltype(&function)>(zipFunction(#function))

static OdString reason(int code) {
  zip_error_t error;
  ZIP(zip_error_init_with_code)(&error, code);
  const OdString text = fromUtf8(ZIP(zip_error_strerror)(&error));
  ZIP(zip_error_fini)(&error);
  return text;
}

// ---- Reading ----

Archive::~Archive() {
  if (archive_) ZIP(zip_discard)(archive_);
}

bool Archive::failed(std::wstring_view why) {
  error_ = why;
  return false;
}

bool Archive::open(std::wstring_view path, const OdString& password) {
  if (!fileExists(path)) return take(nullptr, {}) || failed(reason(ZIP_ER_NOENT));
  int code = 0;
  return take(ZIP(zip_open)(nativePath(path).c_str(), ZIP_RDONLY, &code), password) || failed(reason(code));
}

bool Archive::openInMemory(std::string_view bytes, const OdString& password) {
  zip_source_t* const source = ZIP(zip_source_buffer_create)(bytes.data(), bytes.size(), 0, nullptr);
  zip_t* const opened = source ? ZIP(zip_open_from_source)(source, ZIP_RDONLY, nullptr) : nullptr;
  if (source && !opened) ZIP(zip_source_free)(source);
  return take(opened, password) || failed(reason(ZIP_ER_NOZIP));
}

bool Archive::take(zip* archive, const OdString& password) {
  if (archive_) ZIP(zip_discard)(archive_);
  archive_ = archive;
  names_.clear();
  places_.clear();
  if (!archive_) return false;
  if (!password.empty()) ZIP(zip_set_default_password)(archive_, utf8(password).c_str());
  for (zip_int64_t i = 0; i < ZIP(zip_get_num_entries)(archive_, 0); ++i) {
    const char* name = ZIP(zip_get_name)(archive_, zip_uint64_t(i), ZIP_FL_ENC_GUESS);
    if (!name || !*name || std::string_view(name).ends_with('/')) continue;
    names_.push_back(fromUtf8(name));
    places_.emplace(names_.back(), uint64_t(i));
  }
  return true;
}

bool Archive::read(std::wstring_view name, std::string& bytes, uint64_t limit) {
  constexpr Text cancelled{0, L"reading was cancelled"};
  if (isEscTyped()) return failed(cancelled);  // check here, too: there may be thousands of empty files
  const auto place = places_.find(name);
  if (place == places_.end()) return failed(Text{0, L"No such file in the archive."});
  constexpr Text tooLarge{0, L"The file in the archive is too large."};
  zip_stat_t facts;
  const bool isStated = ZIP(zip_stat_index)(archive_, place->second, 0, &facts) == 0 && facts.valid & ZIP_STAT_SIZE;
  if (isStated && facts.size > limit) return failed(tooLarge);
  zip_file_t* file = ZIP(zip_fopen_index)(archive_, place->second, 0);
  if (!file) return failed(fromUtf8(ZIP(zip_strerror)(archive_)));
  bytes.clear();
  char buffer[1 << 16];
  zip_int64_t count;
  while ((count = ZIP(zip_fread)(file, buffer, sizeof buffer)) > 0 && bytes.size() <= limit && !isEscTyped()) {
    bytes.append(buffer, size_t(count));
  }
  // Closing verifies the checksum.
  const int code = ZIP(zip_fclose)(file);
  if (count > 0 && isEscTyped()) return failed(cancelled);
  if (bytes.size() > limit) return failed(tooLarge);
  return (count == 0 && code == 0) || failed(Text{0, L"The archive is damaged, or the password is wrong."});
}

bool Archive::isEncrypted(std::wstring_view name) const {
  const auto place = places_.find(name);
  zip_stat_t facts;
  return place != places_.end() && ZIP(zip_stat_index)(archive_, place->second, 0, &facts) == 0 &&
         facts.valid & ZIP_STAT_ENCRYPTION_METHOD && facts.encryption_method != ZIP_EM_NONE;
}

// ---- Writing ----

// Shared with the thread that writes, which may outlive the writer if the disk doesn't respond.
struct ArchiveWriter::Draft {
  ~Draft() {
    if (archive) ZIP(zip_discard)(archive);
  }
  zip* archive = nullptr;
  std::vector<std::unique_ptr<std::string>> texts;
  int file = -1;
};

// Callback that writes to our own file. The library itself would open a file by name and ignore our rules for replacing
// files.
static zip_int64_t output(void* to, void* data, zip_uint64_t size, zip_source_cmd_t command) {
  const int file = *static_cast<const int*>(to);
  switch (command) {
    case ZIP_SOURCE_SUPPORTS:
      return ZIP_SOURCE_SUPPORTS_WRITABLE;
    case ZIP_SOURCE_STAT:
      ZIP(zip_stat_init)(static_cast<zip_stat_t*>(data));
      return zip_int64_t(sizeof(zip_stat_t));
    case ZIP_SOURCE_WRITE:
      for (size_t done = 0; done < size;) {
        const ssize_t count = ::write(file, static_cast<const char*>(data) + done, size - done);
        if (count < 0 && errno != EINTR) return -1;
        if (count > 0) done += size_t(count);
      }
      return zip_int64_t(size);
    case ZIP_SOURCE_SEEK_WRITE: {
      const auto* place = static_cast<const zip_source_args_seek_t*>(data);
      return lseek(file, place->offset, place->whence) < 0 ? -1 : 0;
    }
    case ZIP_SOURCE_TELL_WRITE:
      return lseek(file, 0, SEEK_CUR);
    case ZIP_SOURCE_ERROR:
      static_cast<int*>(data)[0] = ZIP_ER_WRITE;
      static_cast<int*>(data)[1] = errno;
      return 2 * sizeof(int);
    default:
      return 0;
  }
}

ArchiveWriter::ArchiveWriter(std::wstring_view path, const OdString& password)
    : file_(path), password_(utf8(password)), draft_(std::make_shared<Draft>()) {
  zip_source_t* source = ZIP(zip_source_function_create)(output, &draft_->file, nullptr);
  draft_->archive = ZIP(zip_open_from_source)(source, ZIP_CREATE | ZIP_TRUNCATE, nullptr);
  if (!draft_->archive) throw std::bad_alloc();
}

bool ArchiveWriter::put(std::wstring_view name, zip_source_t* source) {
  zip* const archive = draft_->archive;
  if (!source) {
    error_ = fromUtf8(ZIP(zip_strerror)(archive));
    return false;
  }
  OdString inside(name);
  inside.replace(L"\\", L"/");
  const zip_int64_t place =
      isNameInside(inside) ? ZIP(zip_file_add)(archive, utf8(inside).c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
  if (place < 0) {
    ZIP(zip_source_free)(source);
    error_ = OdString(Text{0, L"Invalid file name in the archive: "}) + inside;
    return false;
  }
  // Unpacked files are writable, even if the original is read-only.
  ZIP(zip_file_set_external_attributes)(archive, zip_uint64_t(place), 0, ZIP_OPSYS_UNIX, 0100644U << 16);
  // the old encryption, which every program can decrypt
  if (password_.empty() ||
      ZIP(zip_file_set_encryption)(archive, zip_uint64_t(place), ZIP_EM_TRAD_PKWARE, password_.c_str()) == 0)
    return true;
  error_ = fromUtf8(ZIP(zip_strerror)(archive));
  return false;
}

bool ArchiveWriter::add(std::wstring_view name, std::string bytes) {
  const std::string& kept = *draft_->texts.emplace_back(std::make_unique<std::string>(std::move(bytes)));
  return put(name, ZIP(zip_source_buffer)(draft_->archive, kept.data(), kept.size(), 0));
}

bool ArchiveWriter::addFile(std::wstring_view name, std::wstring_view path) {
  if (!fileExists(path)) {
    error_ = formatText(Text{0, L"Cannot find file \"%s\"."}, path);
    return false;
  }
  return put(name, ZIP(zip_source_file)(draft_->archive, nativePath(path).c_str(), 0, -1));
}

bool ArchiveWriter::close(std::function<bool()> goesOn) {
  if (!error_.empty()) return false;  // an earlier add() failed
  const auto fill = [draft = draft_](int file, const GoesOn& mayGoOn) {
    const auto isEnded = [](zip_t*, void* mayGoOn) -> int { return !(*static_cast<const GoesOn*>(mayGoOn))(); };
    draft->file = file;
    ZIP(zip_register_cancel_callback_with_state)(draft->archive, isEnded, nullptr, const_cast<GoesOn*>(&mayGoOn));
    if (ZIP(zip_close)(draft->archive) != 0) return false;
    draft->archive = nullptr;
    return true;
  };
  const bool isWritten = fillFile(
      file_, fill, goesOn ? goesOn : [] { return true; });
  if (!isWritten) error_ = writingFailed(file_);
  return isWritten;
}
