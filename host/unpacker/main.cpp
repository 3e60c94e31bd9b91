// Start of a self-extracting package: extracts the data that follows the program in the same file. Usage: unpack
// [FOLDER]. It is linked statically.
#include <termios.h>
#include <unistd.h>

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <string>
#include <vector>

namespace {

struct Entry {
  std::string name;
  uint32_t offset = 0, size = 0;
};

uint32_t crcStep(uint32_t value, uint8_t byte) {
  uint32_t entry = (value ^ byte) & 255;
  for (int i = 0; i < 8; ++i) entry = entry & 1 ? 0xEDB88320 ^ entry >> 1 : entry >> 1;
  return entry ^ value >> 8;
}

// Decrypts with keys derived from the password.
std::string deciphered(const std::string& bytes, const std::string& password) {
  uint32_t keys[3] = {0x12345678, 0x23456789, 0x34567890};
  const auto update = [&](uint8_t byte) {
    keys[0] = crcStep(keys[0], byte);
    keys[1] = (keys[1] + (keys[0] & 255)) * 134775813 + 1;
    keys[2] = crcStep(keys[2], uint8_t(keys[1] >> 24));
  };
  for (char c : password) update(uint8_t(c));
  std::string plain;
  for (char c : bytes) {
    const uint32_t t = (keys[2] & 0xFFFF) | 2;
    plain += char(c ^ char(t * (t ^ 1) >> 8));
    update(uint8_t(plain.back()));
  }
  return plain;
}

std::string askPassword() {
  std::cerr << "Password: ";
  termios shown{};
  const bool isTerminal = tcgetattr(STDIN_FILENO, &shown) == 0;
  termios hidden = shown;
  hidden.c_lflag &= ~tcflag_t(ECHO);
  if (isTerminal) tcsetattr(STDIN_FILENO, TCSANOW, &hidden);
  std::string typed;
  std::getline(std::cin, typed);
  if (isTerminal) tcsetattr(STDIN_FILENO, TCSANOW, &shown), std::cerr << '\n';
  return typed;
}

// Reads a package backwards from its end.
class Package {
 public:
  explicit Package(const char* path) : in_(path, std::ios::binary) {
    in_.seekg(0, std::ios::end);
    left_ = in_ ? uint64_t(in_.tellg()) : 0;
    end_ = left_;
  }
  bool take(uint64_t size, std::string& bytes) {
    if (size > left_) return false;
    left_ -= size;
    return read(left_, size, bytes);
  }
  bool take(uint32_t& value) {
    std::string bytes;
    if (!take(4, bytes)) return false;
    value = 0;
    for (size_t i = 4; i--;) value = value << 8 | uint8_t(bytes[i]);
    return true;
  }
  bool read(uint64_t at, uint64_t size, std::string& bytes) {
    if (at > end_ || size > end_ - at) return false;
    bytes.resize(size);
    in_.seekg(std::streamoff(at));
    return bool(in_.read(bytes.data(), std::streamsize(size))) || !size;
  }

 private:
  std::ifstream in_;
  uint64_t left_ = 0, end_ = 0;
};

// Whether a symbolic link in the target folder would redirect the file to another place.
bool leadsElsewhere(std::filesystem::path place, const std::string& name) {
  std::error_code problem;
  for (const std::filesystem::path& part : std::filesystem::path(name)) {
    place /= part;
    if (std::filesystem::is_symlink(std::filesystem::symlink_status(place, problem))) return true;
  }
  return false;
}

int refuse(const std::string& why) {
  std::cerr << why << '\n';
  return 1;
}

}  // namespace

int main(int count, char** arguments) {
  namespace fs = std::filesystem;
  const std::string first = count > 1 ? arguments[1] : "";
  if (first.starts_with('-') || count > 2) return refuse("Usage: " + std::string(arguments[0]) + " [FOLDER]");
  Package package("/proc/self/exe");
  std::string mark, flag;
  uint32_t entries = 0;
  if (!package.take(10, mark) || mark != "!QOVR_SFX!" || !package.take(entries) || !package.take(1, flag))
    return refuse("This is not a package.");
  if (flag[0]) {
    uint32_t length = 0;
    std::string block;
    if (!package.take(length) || !package.take(length, block)) return refuse("The package is damaged.");
    const std::string typed = askPassword();
    if (typed.size() != length || deciphered(block, typed) != typed) return refuse("Incorrect password.");
  }
  std::vector<Entry> files;
  for (uint32_t i = 0; i < entries; ++i) {
    Entry entry;
    uint32_t length = 0;
    if (!package.take(length) || !package.take(length, entry.name) || !package.take(entry.size) ||
        !package.take(entry.offset))
      return refuse("The package is damaged.");
    for (char& c : entry.name)
      if (c == '\\') c = '/';
    const fs::path name(entry.name);
    bool leadsOut = entry.name.empty() || name.is_absolute() || entry.name.find('\0') != std::string::npos;
    for (const fs::path& part : name) leadsOut |= part == "..";
    if (leadsOut) return refuse("The package contains a file outside its folder: " + entry.name);
    files.push_back(std::move(entry));
  }
  const fs::path folder = first.empty() ? fs::path(arguments[0]).stem() : fs::path(first);
  std::error_code problem;
  if (fs::exists(folder, problem) && !fs::is_directory(folder, problem))
    return refuse(folder.string() + " is not a folder. Specify another one: " + arguments[0] + " FOLDER");
  for (const Entry& file : files) {
    if (leadsElsewhere(folder, file.name)) return refuse((folder / file.name).string() + " is outside the folder.");
    if (fs::exists(folder / file.name, problem)) return refuse((folder / file.name).string() + " exists already.");
  }
  for (size_t i = files.size(); i--;) {
    const fs::path path = folder / files[i].name;
    std::string bytes;
    if (!package.read(files[i].offset, files[i].size, bytes)) return refuse("The package is damaged.");
    fs::create_directories(path.parent_path(), problem);
    std::ofstream out(path, std::ios::binary);
    if (!out.write(bytes.data(), std::streamsize(bytes.size())).flush()) return refuse("Cannot write " + path.string());
    std::cout << path.string() << '\n';
  }
}
