#include "transmit/self_extractor.h"

#include <sys/stat.h>
#include <zlib.h>

#include "core/path.h"
#include "core/write_file.h"
#include "services/folders.h"

namespace {

constexpr wchar_t unpacker[] = L"sfxfe32.exe";

void put32(std::string& bytes, uint64_t value) {
  for (int i = 0; i < 4; ++i) bytes += char(value >> 8 * i);
}

// Traditional ZIP encryption with keys derived from the password.
class Cipher {
 public:
  explicit Cipher(const std::string& password) {
    for (char c : password) update(uint8_t(c));
  }
  char encipher(char plain) {
    const uint32_t t = (keys_[2] & 0xFFFF) | 2;
    const char result = char(plain ^ char(t * (t ^ 1) >> 8));
    update(uint8_t(plain));
    return result;
  }

 private:
  static uint32_t step(uint32_t value, uint8_t byte) { return get_crc_table()[(value ^ byte) & 255] ^ value >> 8; }
  void update(uint8_t byte) {
    keys_[0] = step(keys_[0], byte);
    keys_[1] = (keys_[1] + (keys_[0] & 255)) * 134775813 + 1;
    keys_[2] = step(keys_[2], uint8_t(keys_[1] >> 24));
  }
  uint32_t keys_[3] = {0x12345678, 0x23456789, 0x34567890};
};

}  // namespace

bool SelfExtractor::setPassword(const OdString& password) {
  password_.clear();
  for (wchar_t c : password)
    if (c > 127) return false;
  for (wchar_t c : password) password_ += char(c);
  return true;
}

bool SelfExtractor::write(const OdString& path) const {
  std::string all, table;
  if (entries_.empty() || !readFile(joinPath(kvutGetTarnAppDir(), unpacker), all)) return false;
  for (const Entry& entry : entries_) {
    std::string bytes = entry.bytes;
    if (!entry.path.empty() && !readFilePart(entry.path, 0, UINT32_MAX, bytes)) return false;
    if (all.size() + bytes.size() > UINT32_MAX) return false;
    const std::string name = utf8(entry.name);
    put32(table, all.size());
    put32(table, bytes.size());
    table += name;
    put32(table, name.size());
    all += bytes;
  }
  all += table;
  if (!password_.empty()) {
    Cipher cipher(password_);
    for (char c : password_) all += cipher.encipher(c);
    put32(all, password_.size());
  }
  all += char(!password_.empty());
  put32(all, entries_.size());
  all += "!QOVR_SFX!";
  return writeFile(path, all) && !chmod(nativePath(path).c_str(), 0755);
}
