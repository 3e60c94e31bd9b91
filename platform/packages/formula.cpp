#include "packages/formula.h"

#include <charconv>
#include <numeric>

#include "packages/number_format.h"

namespace {

struct Unknown {};

class Formula {
 public:
  Formula(std::string_view text, const FormulaCells& cells) : rest_(text), cells_(cells) {}

  double all() {
    const double value = sum();
    skipBlanks();
    return rest_.empty() && std::isfinite(value) ? value : throw Unknown();
  }

 private:
  void skipBlanks() {
    while (!rest_.empty() && (rest_[0] == ' ' || rest_[0] == '\n' || rest_[0] == '\r')) rest_.remove_prefix(1);
  }
  bool take(char c) {
    skipBlanks();
    if (rest_.empty() || rest_[0] != c) return false;
    rest_.remove_prefix(1);
    return true;
  }
  void need(char c) {
    if (!take(c)) throw Unknown();
  }

  double sum() {
    double value = product();
    while (true) {
      if (take('+')) {
        value += product();
      } else if (take('-')) {
        value -= product();
      } else {
        return value;
      }
    }
  }
  double product() {
    double value = power();
    while (true) {
      if (take('*')) {
        value *= power();
      } else if (take('/')) {
        value /= power();
      } else {
        return value;
      }
    }
  }
  double power() {
    double value = factor();
    while (take('^')) value = std::pow(value, factor());
    return value;
  }
  double factor() {  // A sign binds more tightly than "^": -2^2 is 4.
    constexpr int deepest = 200;
    if (++depth_ > deepest) throw Unknown();
    double value;
    if (take('-')) {
      value = -factor();
    } else if (take('+')) {
      value = factor();
    } else {
      value = primary();
      while (take('%')) value /= 100;
    }
    --depth_;
    return value;
  }
  double primary() {
    if (take('(')) {
      const double value = sum();
      need(')');
      return value;
    }
    skipBlanks();
    if (!rest_.empty() && (isdigit(uint8_t(rest_[0])) || rest_[0] == '.')) {
      double value = 0;
      const auto read = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value);
      if (read.ec != std::errc()) throw Unknown();
      rest_.remove_prefix(size_t(read.ptr - rest_.data()));
      return value;
    }
    std::string_view sheet;
    CellArea area;
    if (takeArea(sheet, area)) {
      if (area.rows() != 1 || area.columns() != 1) throw Unknown();
      const FormulaCell cell = at(sheet, area.top, area.left);
      return cell.isText ? throw Unknown() : cell.number;
    }
    return function(word());
  }

  FormulaCell at(std::string_view sheet, int row, int column) {
    const auto cell = cells_(sheet, row, column);
    return cell ? *cell : throw Unknown();
  }

  std::string_view word() {
    skipBlanks();
    size_t length = 0;
    while (length < rest_.size() && (isalnum(uint8_t(rest_[length])) || std::strchr("$_.", rest_[length]))) ++length;
    const std::string_view found = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return found;
  }

  // Parses B2, $B$2:D10, Parts!B2 or 'My parts'!B2.
  bool takeArea(std::string_view& sheet, CellArea& area) {
    const std::string_view before = rest_;
    if (take('\'')) {
      const size_t end = rest_.find("'!");
      if (end == rest_.npos || rest_.substr(0, end).find('\'') != rest_.npos) throw Unknown();
      sheet = rest_.substr(0, end);
      rest_.remove_prefix(end + 2);
    }
    std::string_view first = word();
    if (!rest_.empty() && rest_[0] == '!' && sheet.empty()) {
      sheet = first;
      rest_.remove_prefix(1);
      first = word();
    }
    std::string text(first);
    if (!rest_.empty() && rest_[0] == ':') {
      rest_.remove_prefix(1);
      text += ":" + std::string(word());
    }
    if (areaFromText(fromUtf8(text), area) && (rest_.empty() || rest_[0] != '(')) return true;
    rest_ = before;
    sheet = {};
    return false;
  }

  bool isAtEndOfArgument() {
    skipBlanks();
    return !rest_.empty() && (rest_[0] == ',' || rest_[0] == ')');
  }

  double function(std::string_view name) {
    need('(');
    std::vector<double> values;
    int arguments = 0;
    while (!take(')')) {
      if (arguments++) need(',');
      std::string_view sheet;
      CellArea area;
      const std::string_view before = rest_;
      if (takeArea(sheet, area) && isAtEndOfArgument()) {
        for (int row = area.top; row <= area.bottom; ++row) {
          for (int column = area.left; column <= area.right; ++column) {
            const FormulaCell cell = at(sheet, row, column);
            if (cell.isNumber) values.push_back(cell.number);
          }
        }
      } else {
        rest_ = before;
        values.push_back(sum());
      }
    }
    const auto total = [&] { return std::accumulate(values.begin(), values.end(), 0.0); };
    if (name == "SUM") return total();
    if (name == "COUNT") return double(values.size());
    if (name == "PRODUCT")
      return values.empty() ? 0 : std::accumulate(values.begin(), values.end(), 1.0, std::multiplies<>());
    if (values.empty()) throw Unknown();
    if (name == "AVERAGE") return total() / double(values.size());
    if (name == "MIN") return std::ranges::min(values);
    if (name == "MAX") return std::ranges::max(values);
    if (name == "ABS" && values.size() == 1) return std::abs(values[0]);
    if (name == "SQRT" && values.size() == 1) return std::sqrt(values[0]);
    if (name == "ROUND" && values.size() == 2) return roundedTo(values[0], std::trunc(values[1]));
    throw Unknown();
  }

  std::string_view rest_;
  const FormulaCells& cells_;
  int depth_ = 0;
};

}  // namespace

std::optional<double> computeFormula(std::string_view formula, const FormulaCells& cells) {
  if (formula.size() > longestFormula) return std::nullopt;
  try {
    return Formula(formula, cells).all();
  } catch (Unknown) {
    return std::nullopt;
  }
}
