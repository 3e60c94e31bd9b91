#include "image/world_file.h"

#include <charconv>

bool WorldFile::read(std::string_view text) {
  std::vector<double> numbers;
  constexpr std::string_view blanks = " \t\r\n";
  for (size_t at; (at = text.find_first_not_of(blanks)) != std::string_view::npos;) {
    text.remove_prefix(at);
    const std::string_view word = text.substr(0, text.find_first_of(blanks));
    double number = 0;
    const char* begin = word.data() + (word.starts_with('+') ? 1 : 0);
    const auto [end, fault] = std::from_chars(begin, word.data() + word.size(), number);
    if (fault != std::errc() || end != word.data() + word.size() || !std::isfinite(number)) return false;
    numbers.push_back(number);
    text.remove_prefix(word.size());
  }
  if (numbers.size() != 6) return false;
  right_ = {numbers[0], numbers[1], 0};
  down_ = {numbers[2], numbers[3], 0};
  upperLeft_ = {numbers[4], numbers[5], 0};
  return !right_.crossProduct(down_).isZeroLength(OdGeTol(1e-20));
}
