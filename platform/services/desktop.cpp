#include "services/desktop.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <thread>

#include "core/path.h"

extern char** environ;

// Some run for as long as the user has their window open: a program that hasn't failed by then is left alone. It gets a
// session of its own, nothing to read, and nowhere to write.
static bool runProgram(std::vector<std::string> words) {
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t files;
  posix_spawnattr_t attributes;
  posix_spawn_file_actions_init(&files);
  posix_spawnattr_init(&attributes);
  posix_spawn_file_actions_addopen(&files, 0, "/dev/null", O_RDONLY, 0);
  for (int output : {1, 2}) posix_spawn_file_actions_addopen(&files, output, "/dev/null", O_WRONLY, 0);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
  pid_t process = 0;
  const bool isStarted = posix_spawnp(&process, arguments[0], &files, &attributes, arguments.data(), environ) == 0;
  posix_spawn_file_actions_destroy(&files);
  posix_spawnattr_destroy(&attributes);
  if (!isStarted) return false;

  using namespace std::chrono_literals;
  for (const auto end = std::chrono::steady_clock::now() + 2s; std::chrono::steady_clock::now() < end;) {
    int status = 0;
    if (waitpid(process, &status, WNOHANG) == process) return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    std::this_thread::sleep_for(10ms);
  }
  std::thread([process] { waitpid(process, nullptr, 0); }).detach();
  return true;
}

bool openAddress(const OdString& address) {
  const bool isWeb = address.find(L"://") != address.npos || address.lower().find(L"mailto:") == 0;
  if (address.empty() || (!isWeb && !pathExists(absolutePath(address)))) return false;
  const std::string target = isWeb ? utf8(address) : nativePath(absolutePath(address));
  return target[0] != '-' && runProgram({"xdg-open", target});
}

bool composeMail(const OdString& subject, const OdString& attachment, const OdString& text) {
  std::vector<std::string> arguments{"xdg-email", "--utf8", "--subject", utf8(subject)};
  const auto add = [&](const char* option, const std::string& value) {
    if (!value.empty()) arguments.insert(arguments.end(), {option, value});
  };
  add("--body", utf8(text)), add("--attach", attachment.empty() ? "" : nativePath(attachment));
  return runProgram(arguments);
}
