#include "graphics/pdf_file.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <list>
#include <optional>
#include <sstream>

#include "core/child_process.h"
#include "core/path.h"
#include "core/translation.h"
#include "graphics/pixels.h"

extern char** environ;

namespace {

enum { kDone, kUnreadable, kNeedsPassword };  // how an answer ends
constexpr int longest = 35;                   // seconds: the program itself gives up a little sooner

// Programs that read PDF files. They wait for more as long as this one runs: one, and others while it is at work.
class Reader {
 public:
  Reader() = default;
  ~Reader() {
    if (!isAside()) stop();
  }
  Reader(const Reader&) = delete;
  static Reader& idle() {
    static std::list<Reader> readers;
    const auto free = std::ranges::find(readers, false, &Reader::isBusy);
    return free == readers.end() ? readers.emplace_back() : *free;
  }
  // Takes the request, started anew if need be.
  bool take(const std::vector<std::string>& words, int answer, int memory) {
    return send(words, answer, memory) || (start() && send(words, answer, memory));
  }
  void stop() {
    if (socket_ < 0) return;
    close(std::exchange(socket_, -1));
    kill(process_, SIGKILL);
    while (waitpid(process_, nullptr, 0) < 0 && errno == EINTR) {
    }
  }

  bool isBusy = false, isNew = true;

 private:
  bool start();
  bool send(const std::vector<std::string>& words, int answer, int memory) const;

  int socket_ = -1;
  pid_t process_ = 0;
};

bool Reader::start() {
  stop();
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return false;
  std::string path = programFolder() + "/pdfpages";
  char* const words[] = {path.data(), nullptr};
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, ends[1], 0);
  for (int output : {1, 2}) posix_spawn_file_actions_addopen(&files, output, "/dev/null", O_WRONLY, 0);
  const bool isStarted = posix_spawn(&process_, words[0], &files, nullptr, words, environ) == 0;
  posix_spawn_file_actions_destroy(&files);
  close(ends[1]);
  if (isStarted) return socket_ = ends[0], isNew = true;
  close(ends[0]);
  if (!pathExists(visiblePath(path)))
    kvutPrintf(Text{0, L"\nPDF files cannot be read: %s is missing."}, visiblePath(path));
  return false;
}

bool Reader::send(const std::vector<std::string>& words, int answer, int memory) const {
  if (socket_ < 0) return false;
  std::string text;
  for (const std::string& word : words) text += word + '\0';
  const int files[] = {answer, memory};
  const size_t size = sizeof(int) * (memory < 0 ? 1 : 2);
  iovec part{text.data(), text.size()};
  alignas(cmsghdr) char control[CMSG_SPACE(sizeof files)]{};
  msghdr message{};
  message.msg_iov = &part, message.msg_iovlen = 1;
  message.msg_control = control, message.msg_controllen = CMSG_SPACE(size);
  cmsghdr* const sent = CMSG_FIRSTHDR(&message);
  sent->cmsg_level = SOL_SOCKET, sent->cmsg_type = SCM_RIGHTS, sent->cmsg_len = CMSG_LEN(size);
  std::memcpy(CMSG_DATA(sent), files, size);
  return sendmsg(socket_, &message, MSG_NOSIGNAL) == ssize_t(text.size());
}

class Request {
 public:
  Request(std::vector<std::string> words, int memory = -1) : words_(std::move(words)), memory_(memory) { begin(); }
  ~Request() {
    if (answer_ >= 0) reader_->stop(), end();
  }
  Request(const Request&) = delete;
  bool isDone() const {
    pollfd ready{answer_, POLLIN, 0};
    return answer_ < 0 || poll(&ready, 1, 0) > 0;
  }
  // Waits for it. How it ended: negative when the program crashed or took too long.
  int read(std::string& text) {
    int result = readOnce(text);
    // Earlier files may have left it in a bad state.
    if (result == kCrashed && wasUsed_) begin(), result = readOnce(text);
    return result;
  }

 private:
  enum { kCrashed = -1, kLate = -2 };
  void begin() {
    int pipe[2];
    if (pipe2(pipe, O_CLOEXEC) != 0) return;
    begun_ = std::chrono::steady_clock::now();
    reader_ = &Reader::idle();
    const bool isTaken = reader_->take(words_, pipe[1], memory_);
    close(pipe[1]);
    if (!isTaken) return void(close(pipe[0]));
    answer_ = pipe[0], reader_->isBusy = true, wasUsed_ = !std::exchange(reader_->isNew, false);
  }
  void end() { close(std::exchange(answer_, -1)), reader_->isBusy = false; }
  int readOnce(std::string& text) {
    text.clear();
    if (answer_ < 0) return kCrashed;
    char buffer[1 << 12];
    for (;;) {
      pollfd ready{answer_, POLLIN, 0};
      const int state = poll(&ready, 1, longest * 1000);
      if (state < 0 && errno == EINTR) continue;
      const ssize_t count = state > 0 ? ::read(answer_, buffer, sizeof buffer) : 0;
      if (count <= 0) break;
      text.append(buffer, size_t(count));
    }
    const int result = text.empty() ? -1 : text.back();
    const bool isGood = result >= kDone && result <= kNeedsPassword;
    if (!isGood) reader_->stop();
    end();
    if (isGood) return text.pop_back(), result;
    return std::chrono::steady_clock::now() - begun_ > std::chrono::seconds(longest / 2) ? kLate : kCrashed;
  }

  const std::vector<std::string> words_;
  const int memory_;
  Reader* reader_ = nullptr;
  int answer_ = -1;
  bool wasUsed_ = false;
  std::chrono::steady_clock::time_point begun_;  // it may have run long before anybody waits for it
};

class PdfPageBeingDrawn final : public PageBeingDrawn {
 public:
  using Harmful = std::shared_ptr<std::map<int, size_t>>;
  PdfPageBeingDrawn(std::vector<std::string> words, int page, size_t pixels, Harmful harmful)
      : page_(page), pixels_(pixels), harmful_(std::move(harmful)) {
    const auto known = harmful_->find(page);
    if (known != harmful_->end() && pixels >= known->second) return;
    memory_ = memfd_create("page", MFD_CLOEXEC);
    if (memory_ >= 0 && ftruncate(memory_, off_t(pixels * sizeof(uint32_t))) == 0)
      request_.emplace(std::move(words), memory_);
  }
  ~PdfPageBeingDrawn() override {
    if (memory_ >= 0) close(memory_);
  }
  PdfPageBeingDrawn(const PdfPageBeingDrawn&) = delete;
  bool isDone() const override { return !request_ || request_->isDone(); }
  bool take(Pixels& pixels) override {
    std::string text;
    if (!request_) return false;
    const int end = request_->read(text);
    if (end < 0) (*harmful_)[page_] = pixels_;
    char* const to = reinterpret_cast<char*>(pixels.argb.data());
    const size_t size = pixels_ * sizeof(uint32_t);
    if (end != kDone || pixels.argb.size() != pixels_) return false;
    for (size_t at = 0; at < size;) {  // a single call may bring less
      const ssize_t count = pread(memory_, to + at, size - at, off_t(at));
      if (count <= 0) return false;
      at += size_t(count);
    }
    return true;
  }

 private:
  const int page_;
  const size_t pixels_;
  const Harmful harmful_;
  int memory_ = -1;
  std::optional<Request> request_;
};

}  // namespace

std::unique_ptr<PageBeingDrawn> PdfFile::begin(int page, const std::vector<bool>& layersOn, int width, int height,
                                               PageLook look) const {
  std::string layers;
  for (size_t i = 0; i < layers_.size(); ++i)
    layers += (i < layersOn.size() ? layersOn[i] : layers_[i].isOn) ? '1' : '0';
  std::vector<std::string> words{password_,
                                 path_,
                                 std::to_string(page),
                                 std::to_string(width),
                                 std::to_string(height),
                                 layers,
                                 std::to_string(look.thinnestLine),
                                 std::to_string(int(look.isForDark)),
                                 std::to_string(look.columns),
                                 std::to_string(look.rows),
                                 std::to_string(look.column),
                                 std::to_string(look.row)};
  return std::make_unique<PdfPageBeingDrawn>(std::move(words), page, size_t(width) * size_t(height), harmful_);
}

bool PdfFile::draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, PageLook look) const {
  return begin(page, layersOn, pixels.width, pixels.height, look)->take(pixels);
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
  const std::string native = std::filesystem::absolute(nativePath(path)).string();
  FileStatus status;
  if (!fileStatus(path, status) || status.isFolder) return nullptr;
  Known& known = files[native];
  const bool isSame = known.status.modified == status.modified && known.status.size == status.size;
  if (auto file = known.file.lock(); file && isSame) return file;
  OdString tried = password.empty() ? known.password : password;
  for (;;) {
    std::string told;
    const int end = Request({utf8(tried), native}).read(told);
    if (end == kDone) {
      auto file = std::make_shared<PdfFile>();
      file->path_ = native, file->password_ = utf8(tried);
      std::istringstream lines(told);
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
    if (end != kNeedsPassword || !askPassword || !askPassword(path, tried)) return nullptr;
  }
}
