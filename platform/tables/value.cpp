#include "tables/value.h"

#include <cmath>
#include <cwctype>

#include "core/calendar.h"
#include "core/units.h"
#include "core/value_format.h"
#include "core/wintypes.h"
#include "graphics/text_layout.h"
#include "tables/cell_text.h"
#include "tables/field_objects.h"

namespace {

constexpr int kEnd = 304;

std::vector<uint8_t> bytesOf(OdDbDate date) {
  SYSTEMTIME t;
  date.getTime(t);
  std::vector<uint8_t> bytes;
  for (int part : {t.wYear, t.wMonth, t.wDayOfWeek, t.wDay, t.wHour, t.wMinute, t.wSecond, t.wMilliseconds}) {
    bytes.push_back(uint8_t(part));
    bytes.push_back(uint8_t(part >> 8));
  }
  return bytes;
}

OdDbDate dateOf(const std::vector<uint8_t>& bytes) {
  constexpr size_t size = 16;
  if (bytes.size() < size) return {};
  const auto part = [&](int i) { return int(bytes[size_t(i) * 2] | bytes[size_t(i) * 2 + 1] << 8); };
  return calendarDate(part(0), part(1), part(3), part(4), part(5), part(6) + part(7) / 1000.0);
}

// Enough decimals to reproduce the value exactly, but at most 20.
OdString plain(double value) {
  constexpr int mostDecimals = 20;
  for (int decimals = 0; decimals <= mostDecimals && std::abs(value) < 1e15; ++decimals) {
    const OdString text = formatText(L"%.*f", decimals, value);
    if (std::wcstod(text.c_str(), nullptr) == value) return text;
  }
  return formatText(L"%.17g", value);
}

// Changes the case of a text but not of its format codes.
OdString inLetterCase(int letterCase, const OdString& text) {
  enum { kCapitals = 1, kSmall, kFirstLetter, kEachWord };
  OdString out;
  size_t copied = 0;
  bool isFirst = letterCase == kFirstLetter || letterCase == kEachWord;
  for (const VisibleLetter& letter : visibleLetters(text)) {
    const OdString as(1, letter.letter);
    const OdString changed = letterCase == kSmall ? as.lower() : letterCase == kCapitals || isFirst ? as.upper() : as;
    if (changed != as) {
      out += text.substr(copied, letter.begin - copied) + changed;
      copied = letter.end;
    }
    isFirst = letterCase == kEachWord && std::iswspace(wint_t(letter.letter));
  }
  return out + text.substr(copied);
}

}  // namespace

bool numberFromCellText(const OdString& text, double& value) {
  const OdString typed = withoutThousands(OdString(text).trim());
  if (typed.empty() || distanceFromText(typed, value)) return !typed.empty();
  AmountText amount;
  if (!parseCurrencyText(typed, amount)) return false;
  value = amount.value;
  return true;
}

OdDbObjectId OdValue::id() const {
  OdDbObjectId id;
  return type_ == kObjectId && !value_.name().isNull() ? id.setFromOldId(value_.name().word[0]) : id;
}

OdString OdValue::format() const {
  const ValueFormat how(format_);
  switch (type_) {
    case kLong:
      return how.text(integer());
    case kDouble:
      if (unit_ == kAngle) return how.angleText(real());
      if (format_.empty() && (unit_ == kDistance || unit_ == kArea))
        return ValueFormat(unit_ == kArea ? L"%lu2" : L"%lu6").text(real());
      return format_.empty() ? OdString(formatText(L"%.10g", real())) : how.text(real());
    case kString:
      return how.letterCase ? inLetterCase(how.letterCase, text()) : text();
    case kDate:
      return how.dateText(date());
    case kPoint:
    case k3dPoint:
      return (format_.empty() ? ValueFormat(L"%lu6") : how).text(point());
    default:
      return {};
  }
}

OdString OdValue::editText() const {
  switch (type_) {
    case kLong:
      return std::to_wstring(integer());
    case kDouble: {
      OdString text = unit_ == kAngle ? OdString(angleText(real(), {kDegrees, 8, 8})) : plain(real());
      if (const OdString sign = ValueFormat(format_).decimalSign; !sign.empty()) text.replace(L".", sign);
      return text;
    }
    case kPoint:
    case k3dPoint:
      return plain(point().x) + L"," + plain(point().y) + L"," + plain(point().z);
    case kDate: {  // as numbers only, whatever the format
      const OdString pattern = ValueFormat(format_).datePattern;
      const bool hasDate = pattern.empty() || pattern.find_first_of(L"yMdxc") != pattern.npos;
      const OdString days = pattern.substr(0, pattern.find(L' '));
      const bool isYearFirst = days.starts_with(L"yyyy") && days.find_first_not_of(L"yMd-/") == days.npos;
      const OdString time = dateToText(date(), L"H:mm:ss"), day = dateToText(date(), isYearFirst ? days : L"M/d/yyyy");
      return !hasDate ? time : time == L"0:00:00" ? day : OdString(day + L" " + time);
    }
    default:
      return text();
  }
}

bool OdValue::convertTo(DataType type, UnitType unit) {
  if (type == kGeneral || type == kUnknown || !isValid()) return true;
  OdValue other;
  double number = real();
  OdString typed = type_ == kString ? plainText(text()) : OdString();  // "{\\H8;12.5}" is a number, too
  std::ranges::replace(typed, L'#', L'/');                             // stacked fraction with a slanted line
  switch (type) {
    case kString:
      other = type_ == kString ? *this : OdValue(format());
      break;
    case kLong:
    case kDouble:
      if (type_ == kString && text().empty()) {
        other = *this;
        break;
      }
      if (type_ == kString && unit == kAngle) {
        if (!angleFromText(OdString(typed).trim(), kDegrees, number)) return false;
      } else if (type_ == kString ? !numberFromCellText(plainNumber(typed, format_), number) : !isNumber()) {
        return false;
      } else if (unit == kAngle && unit_ != kAngle) {
        number *= OdaPI / 180;  // users write angles in degrees
      } else if (unit != kAngle && unit_ == kAngle) {
        number *= 180 / OdaPI;
      }
      // Only the format rounds: 31.95 stays, also in a cell that shows whole numbers.
      if (type == kLong && number == std::trunc(number) && std::abs(number) < 9e15)
        other = OdValue(int64_t(number));
      else
        other = OdValue(number);
      break;
    case kPoint:
    case k3dPoint: {
      OdGePoint3d place = point();
      if (type_ == kString) {
        double* axes[] = {&place.x, &place.y, &place.z};
        size_t at = 0;
        for (int i = 0; i < 3 && at <= typed.size(); ++i) {
          const size_t end = std::min(typed.find(L',', at), typed.size());
          if (!numberFromCellText(OdString(typed.substr(at, end - at)), *axes[i])) return typed.empty();
          at = end + 1;
        }
        if (at <= typed.size()) return false;
      } else if (type_ != kPoint && type_ != k3dPoint) {
        return false;
      }
      other = OdValue(place);
      break;
    }
    default:
      if (type_ != type) return isEmpty();
      other = *this;
  }
  other.unit_ = unit;
  other.format_ = format_;
  *this = std::move(other);
  return true;
}

void OdValue::write(OdResBufList& groups, const OdString* shown) const {
  const bool isText = type_ == kString || type_ == kUnknown;
  groups.emplace_back(93, type_ == kDate ? 4 : 2);
  groups.emplace_back(90, isText ? int(kString) : int(type_));
  switch (type_) {
    case kLong:
      groups.emplace_back(91, integer());
      break;
    case kDouble:
      groups.emplace_back(140, real());
      break;
    case kDate:
      groups.emplace_back(92, 16);
      groups.emplace_back(310, bytesOf(date()));
      break;
    case kPoint:
    case k3dPoint:
      groups.emplace_back(11, point());
      break;
    case kObjectId:
      groups.emplace_back(330, value_.value);
      break;
    default:
      addChunks(groups, text(), 2, 1);
  }
  groups.insert(groups.end(),
                {{94, int(unit_)}, {300, format_}, {302, shown ? *shown : format()}, {kEnd, L"ACVALUE_END"}});
}

OdValue OdValue::read(const OdResBufList& groups, size_t& at, OdString* shownText) {
  OdValue value;
  OdString text, shown;
  std::vector<uint8_t> bytes;
  double number = 0;
  int64_t whole = 0;
  OdGePoint3d point;
  OdResBuf::Value object;
  for (bool isOpen = true; isOpen && at < groups.size(); ++at) {
    const OdResBuf& group = groups[at];
    switch (group.type) {
      case 90:
        value.type_ = DataType(group.integer());
        break;
      case 91:
        whole = group.integer();
        break;
      case 140:
        number = group.real();
        break;
      case 1:
      case 2:
      case 3:
        text += group.text();
        break;
      case 11:
        point = group.point();
        break;
      case 21:
        point.y = group.real();
        break;
      case 310:
        if (auto* part = std::get_if<std::vector<uint8_t>>(&group.value))
          bytes.insert(bytes.end(), part->begin(), part->end());
        break;
      case 330:
        object = group.value;
        break;
      case 94:
        value.unit_ = UnitType(group.integer());
        break;
      case 300:
        value.format_ = group.text();
        break;
      case 302:
        shown = group.text();
        break;
      case kEnd:
        isOpen = false;
        break;
    }
  }
  if (shownText) *shownText = shown;
  switch (value.type_) {
    case kLong:
      value.value_ = {kLong, whole};
      break;
    case kDouble:
      value.value_ = {kDouble, number};
      break;
    case kDate:
      value.value_ = {kDate, dateOf(bytes).days};
      break;
    case kPoint:
    case k3dPoint:
      value.value_ = {k3dPoint, point};
      break;
    case kObjectId:
      value.value_ = {kObjectId, object};
      break;
    default:  // values of unknown types keep their text
      value.type_ = value.type_ == kUnknown && text.empty() && shown.empty() ? kUnknown : kString;
      value.value_ = {kString, text.empty() ? shown : text};
  }
  return value;
}
