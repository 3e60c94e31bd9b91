#include "services/desktop.h"

#include <spawn.h>
#include <sys/wait.h>

#include "core/path.h"

extern char** environ;

static bool runProgram(std::vector<std::string> words) {
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  pid_t process;
  if (posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0) return false;
  int status = 0;
  return waitpid(process, &status, 0) == process && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

bool openAddress(const OdString& address) {
  const bool isWeb = address.find(L"://") != address.npos || address.lower().find(L"mailto:") == 0;
  if (address.empty() || (!isWeb && !pathExists(absolutePath(address)))) return false;
  const std::string target = isWeb ? utf8(address) : nativePath(absolutePath(address));
  return target[0] != '-' && runProgram({"xdg-open", target});
}

bool composeMail(const OdString& subject, const OdString& attachment) {
  return runProgram({"xdg-email", "--utf8", "--subject", utf8(subject), "--attach", nativePath(attachment)});
}
