// The program as a process: its exit status, its errors, and a person at the keyboard.
#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "core/path.h"

namespace fs = std::filesystem;

namespace {

struct Folder {
  std::string path = fs::temp_directory_path() / "program-XXXXXX";
  Folder() { mkdtemp(path.data()); }
  ~Folder() { fs::remove_all(path); }
};

struct Ended {
  int status;
  std::string errors;
};
Ended run(const Folder& folder, const std::string& arguments) {
  const std::string errors = folder.path + "/errors";
  const std::string command = "cd " + folder.path + " && " + programFolder() + "/tarn --profile settings " + arguments +
                              " </dev/null >/dev/null 2>" + errors;
  const int status = system(command.c_str());
  std::ifstream file(errors);
  return {WEXITSTATUS(status), {std::istreambuf_iterator<char>(file), {}}};
}

// Types one line after the other, each when the program has said what is expected before it.
std::string talk(const Folder& folder, std::initializer_list<std::pair<const char*, const char*>> dialogue) {
  int keyboard = -1;
  const pid_t process = forkpty(&keyboard, nullptr, nullptr, nullptr);
  if (!process) {
    const std::string program = programFolder() + "/tarn";
    execl(program.c_str(), "tarn", "--profile", folder.path.c_str(), nullptr);
    _exit(127);
  }
  std::string said;
  char buffer[4096];
  auto hear = [&](const char* expected) {
    pollfd waiting{keyboard, POLLIN, 0};
    while (!expected || said.find(expected) == said.npos) {
      const ssize_t count = poll(&waiting, 1, 20000) > 0 ? read(keyboard, buffer, sizeof buffer) : 0;
      if (count <= 0) return;
      said.append(buffer, size_t(count));
    }
  };
  for (auto [expected, typed] : dialogue) {
    hear(expected);
    said.clear();
    if (write(keyboard, typed, strlen(typed)) < 0) break;
  }
  hear(nullptr);
  int status = 0;
  waitpid(process, &status, 0);
  close(keyboard);
  return WIFEXITED(status) && !WEXITSTATUS(status) ? said : "failed: " + said;
}

}  // namespace

TEST(Program, SaysInOneLineWhatIsWrong) {
  const Folder folder;
  std::ofstream(folder.path + "/junk.dxf") << "junk";
  for (const char* arguments : {"missing.dxf", "junk.dxf", ".", "--script missing", "--script .", "--bogus", "--save",
                                "--language xx", "--save missing/a.dxf", "--picture missing/a.png", "a.dxf b.dxf"}) {
    const Ended ended = run(folder, arguments);
    EXPECT_EQ(ended.status, 1) << arguments;
    EXPECT_EQ(std::count(ended.errors.begin(), ended.errors.end(), '\n'), 1) << arguments << ": " << ended.errors;
  }
  EXPECT_EQ(run(folder, "--save a.dxf --picture a.png").errors, "");
  EXPECT_TRUE(fs::exists(folder.path + "/a.dxf") && fs::exists(folder.path + "/a.png"));
}

TEST(Program, AsksAtTheEndOfTheKeyboardAboutUnsavedChanges) {
  const Folder folder;
  const std::string said = talk(folder, {{"Command:", "LINE 0,0 5,5\r"},
                                         {"next point", "\x03"},
                                         {"Command:", "\x04"},
                                         {"Save the changes", "press Cancel\r"},
                                         {"Command:", "\x04"},
                                         {"Save the changes", "press No\r"}});
  EXPECT_EQ(said.find("failed"), said.npos) << said;
}
