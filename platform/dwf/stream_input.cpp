#include "dwf/stream_input.h"

#include <charconv>

double StreamInput::number() {
  skipBlanks(true);
  if (peek() == '+') ++at_;
  double value = 0;
  const auto [end, error] = std::from_chars(bytes_.data() + at_, bytes_.data() + bytes_.size(), value);
  at_ = size_t(end - bytes_.data());
  return error == std::errc() && std::isfinite(value) ? value : 0;
}

std::string_view StreamInput::close() {
  const size_t start = at_;
  bool isQuoted = false;
  for (int depth = 1; at_ < bytes_.size(); ++at_) {
    const char c = bytes_[at_];
    if (c == '\\') {
      ++at_;
    } else if (c == '\'') {
      isQuoted = !isQuoted;
    } else if (isQuoted) {
      continue;
    } else if (c == '(') {
      ++depth;
    } else if (c == ')' && !--depth) {
      return bytes_.substr(start, at_++ - start);
    } else if (c == '{') {
      skipBraces();
    }
  }
  throw EndOfData();
}

// Either a Unicode text, whose size counts characters, or a block, whose size counts bytes.
void StreamInput::skipBraces() {
  uint32_t size = 0;
  const size_t start = at_ + 1 + sizeof size;
  if (start > bytes_.size()) throw EndOfData();
  std::memcpy(&size, &bytes_[at_ + 1], sizeof size);
  const size_t endOfText = start + 2 * size_t(size), endOfBlock = start + size - 1;
  const bool isText = endOfText < bytes_.size() && bytes_[endOfText] == '}';
  at_ = isText ? endOfText : endOfBlock;
  if (at_ >= bytes_.size() || (!isText && !size)) throw EndOfData();
}
