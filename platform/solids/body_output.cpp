/*
 * Writes the records of a body as text or as binary data through the same calls, and reads both
 * forms back into lists of words. The constructor of BodyOutput writes the header; the caller then
 * adds records, each from begin() or beginAttribute() through its fields to end(), and takes the
 * result with finish(). Reading picks the form by the first bytes and gives a version and records
 * in which references look like $5. withTransform() instead edits binary data in place, stepping
 * from mark to mark without decoding the rest.
 */
#include "solids/body_output.h"

#include <charconv>
#include <cstring>
#include <span>

namespace {
// In binary data each value follows a one-byte mark that tells its type and thereby its size. The
// numbers belong to the file format. A new mark needs its size in both readBinaryBody() and
// behindWord().
enum Mark : char {
  kWhole = 4,
  kNumber = 6,
  kText = 7,
  kLongText = 8,
  kLongerText = 9,
  kSet = 10,
  kNotSet = 11,
  kReference = 12,
  kName = 13,
  kNamePart = 14,
  kFormBegin = 15,
  kFormEnd = 16,
  kRecordEnd = 17,
  kLongestText = 18,
  kPlace = 19,
  kDirection = 20,
  kChoice = 21,
  kOtherNumber = 23,
};
// All three have 15 characters, and the code relies on it by skipping the length of the first one.
// Only the last one has integers and references of 8 bytes; the others have 4.
constexpr std::string_view binaryHeads[] = {"ACIS BinaryFile", "ASM BinaryFile4", "ASM BinaryFile8"};
constexpr const char *product = "tolvex", *day = "Sat Jan 01 00:00:00 2000";
// The text header in the constructor spells out these values, the product and the day again, so
// change them together.
constexpr double smallestLength = 9.9999999999999995e-07, smallestAngle = 1e-10;

// Gives the shortest text that reads back as the same double, whatever the locale. Negative zero
// becomes plain 0.
std::string digits(double value) {
  char text[40];
  return {text, std::to_chars(text, text + sizeof text, value == 0 ? 0 : value).ptr};
}
}  // namespace

BodyOutput::BodyOutput(bool binary) : binary_(binary) {
  if (!binary_) {
    // writeBodyFile() replaces the first line and the single character 1 at the start of the
    // third, so the layout must stay as it is.
    out_ = "700 0 1 0 \n@6 tolvex @8 ACIS 7.0 @24 Sat Jan 01 00:00:00 2000 \n1 9.9999999999999995e-07 1e-10 \n";
    return;
  }
  out_ = binaryHeads[0];
  // Two top-level records, because the header record written below precedes the body. The text
  // form has no such record and says 1.
  const int32_t head[] = {21800, 0, 2, 12};  // version, unused, number of top-level records, unused
  out_.append(reinterpret_cast<const char*>(head), sizeof head);
  // readBinaryBody() skips exactly these six values, up to the smallest angle.
  text(product);
  text("ACIS 218.00 NT");
  text(day);
  number(1);
  number(smallestLength);
  number(smallestAngle);
  // The first record repeats the version.
  shortText(kName, "asmheader");
  raw(kReference, int32_t(-1));
  whole(-1);
  text("208.0.4.7009");
  end();
}

// The length is a single byte, so the text can have at most 255 bytes. A longer one would make
// readers lose their place.
void BodyOutput::shortText(char mark, std::string_view text) {
  out_ += mark;
  out_ += char(text.size());
  out_ += text;
}

// The whole -1 stands for the history, which records refer to from version 700 on.
void BodyOutput::begin(const char* type, int attribute) {
  word(type);
  reference(attribute);
  whole(-1);
  reference(-1);
}

void BodyOutput::beginAttribute(const char* type) {
  word(type);
  reference(-1);
  whole(-1);
}

void BodyOutput::end() {
  if (binary_)
    out_ += kRecordEnd;
  else
    out_ += "#\n";
}

// Callers number their records from 0 in both forms. In binary data the header record is number 0,
// so 4 is written as 5. Negative numbers mean no record and stay -1.
void BodyOutput::reference(int record) {
  if (binary_) return raw(kReference, int32_t(record < 0 ? -1 : record + 1));
  out_ += "$" + std::to_string(record) + ' ';
}

void BodyOutput::number(double value) {
  if (binary_)
    raw(kNumber, value);
  else
    out_ += digits(value) + ' ';
}

void BodyOutput::whole(int value) {
  if (binary_)
    raw(kWhole, int32_t(value));
  else
    out_ += std::to_string(value) + ' ';
}

// Only the binary form has this field.
void BodyOutput::useCount() {
  if (binary_) whole(0);
}

// `mark` tells a place from a direction, a difference that the text form doesn't show. Binary data
// has one mark for all three numbers.
void BodyOutput::triple(const OdGeVector3d& value, char mark) {
  if (!binary_) {
    number(value.x);
    number(value.y);
    return number(value.z);
  }
  const double axes[] = {value.x, value.y, value.z};
  out_ += mark;
  out_.append(reinterpret_cast<const char*>(axes), sizeof axes);
}

// The text form ignores `set` and the binary form ignores `word`, so the caller must pass a pair
// that agrees.
void BodyOutput::flag(const char* word, bool set) {
  if (binary_)
    out_ += set ? kSet : kNotSet;
  else
    out_.append(word) += ' ';
}

void BodyOutput::unbounded(int ends) {
  for (; ends > 0; --ends) flag("I");
}

// The length comes first, as in "@6 tolvex", so the text may contain blanks or #.
void BodyOutput::text(std::string_view text) {
  if (binary_) return shortText(kText, text);
  out_ += '@' + std::to_string(text.size()) + ' ';
  out_.append(text) += ' ';
}

// Binary names are split at hyphens: "a-b-c" becomes the name parts a and b and the final name c.
// readBinaryBody() joins them again.
void BodyOutput::word(const char* word) {
  if (!binary_) return void(out_.append(word) += ' ');
  std::string_view left = word;
  for (size_t hyphen; (hyphen = left.find('-')) != left.npos; left.remove_prefix(hyphen + 1))
    shortText(kNamePart, left.substr(0, hyphen));
  shortText(kName, left);
}

void BodyOutput::choice(const char* word, int number) {
  if (binary_)
    raw(kChoice, int32_t(number));
  else
    out_.append(word) += ' ';
}

void BodyOutput::beginForm() {
  if (binary_)
    out_ += kFormBegin;
  else
    out_ += "{ ";
}

void BodyOutput::endForm() {
  if (binary_)
    out_ += kFormEnd;
  else
    out_ += "} ";
}

void BodyOutput::endLine() {
  if (!binary_) out_ += '\n';
}

// Moves the buffer out, so it must be the last call. The end mark isn't a record and gets no
// end().
std::string BodyOutput::finish() {
  word(binary_ ? "End-of-ASM-data" : "End-of-ACIS-data");
  endLine();
  return std::move(out_);
}

bool isBinaryBody(std::string_view data) {
  return std::any_of(std::begin(binaryHeads), std::end(binaryHeads),
                     [&](std::string_view head) { return data.starts_with(head); });
}

// True only if the end mark is reached. Data that is cut off or has an unknown mark gives false,
// though `records` may already hold some records.
bool readBinaryBody(std::string_view data, int& version, std::vector<std::vector<std::string>>& records) {
  const size_t wordSize = data.starts_with(binaryHeads[2]) ? 8 : 4;  // of integers and references
  size_t at = binaryHeads[0].size();
  // Returns either all `count` bytes or none. If too few are left, it jumps to the end, which
  // stops the main loop.
  const auto bytes = [&](size_t count) {
    const std::string_view found = data.substr(std::min(at, data.size()), count);
    at = found.size() == count ? at + count : data.size();
    return found.size() == count ? found : std::string_view();
  };
  const auto integer = [&](size_t size) {
    int64_t value = 0;
    const std::string_view found = bytes(size);
    found.copy(reinterpret_cast<char*>(&value), sizeof value);
    // Four bytes are sign-extended, so FF FF FF FF is -1. Shorter values are lengths and stay
    // positive: a byte of 200 is 200.
    return size == 4 ? int64_t(int32_t(value)) : value;
  };
  const auto real = [&] {
    double value = 0;
    const std::string_view found = bytes(sizeof value);
    if (!found.empty()) std::memcpy(&value, found.data(), sizeof value);
    return digits(value);
  };
  version = int(integer(wordSize));
  // Skips the rest of the header's integers.
  at += 3 * wordSize;
  std::vector<std::string> words;
  std::string name;
  // Counts the marks of the header that are still to come. Their words are thrown away below, so
  // that the first record starts empty.
  int headWords = 6;
  while (at < data.size()) {
    const char mark = data[at++];
    switch (mark) {
      case kWhole:
        words.push_back(std::to_string(integer(wordSize)));
        break;
      case kReference:
        words.push_back("$" + std::to_string(integer(wordSize)));
        break;
      case kChoice:
        words.push_back(std::to_string(integer(wordSize)));
        break;
      case kNumber:
      case kOtherNumber:
        words.push_back(real());
        break;
      case kPlace:
      case kDirection:
        for (int i = 0; i < 3; ++i) words.push_back(real());
        break;
      case kSet:
      // A text file has a word of its own here, so users of the records must accept both forms.
      case kNotSet:
        words.push_back(mark == kSet ? "1" : "0");
        break;
      case kText:
      case kLongText:
      case kLongerText:
        words.emplace_back(bytes(size_t(integer(mark == kText ? 1 : mark == kLongText ? 2 : 4))));
        break;
      case kLongestText:  // the numbers of a transformation matrix
        // Split at blanks to give one word per number, as in a text file. Repeated blanks add no
        // empty words.
        for (std::string_view text = bytes(size_t(integer(4))); !text.empty();) {
          const size_t blank = std::min(text.find(' '), text.size());
          if (blank) words.emplace_back(text.substr(0, blank));
          text.remove_prefix(std::min(blank + 1, text.size()));
        }
        break;
      case kNamePart:
        name.append(bytes(size_t(integer(1)))) += '-';
        break;
      case kName:
        words.push_back(name.append(bytes(size_t(integer(1)))));
        name.clear();
        // The end mark has no record end behind it, so it must be recognized here, as the first
        // word.
        if (words.size() == 1 && words[0].starts_with("End-of-")) return true;
        break;
      case kFormBegin:
      case kFormEnd:
        words.push_back(mark == kFormBegin ? "{" : "}");
        break;
      case kRecordEnd:
        if (words.empty()) return false;
        records.push_back(std::move(words));
        // A moved-from vector has no guaranteed content, so it is cleared before reuse.
        words.clear();
        break;
      default:
        return false;
    }
    if (headWords && --headWords == 0) words.clear();
  }
  return false;
}

// Position of the word after the one at `at`.
static size_t behindWord(std::string_view data, size_t at, size_t wordSize) {
  // Size of a value with a length field: a text of 5 bytes with a one-byte length takes 1 + 1 + 5
  // = 7. The result may lie beyond the end of cut-off data, so callers must compare before they
  // read.
  const auto size = [&](size_t bytes) {
    uint32_t value = 0;
    data.substr(std::min(at + 1, data.size()), bytes).copy(reinterpret_cast<char*>(&value), bytes);
    return 1 + bytes + value;
  };
  switch (data[at]) {
    case kWhole:
    case kReference:
    case kChoice:
      return at + 1 + wordSize;
    case kNumber:
    case kOtherNumber:
      return at + 1 + sizeof(double);
    case kPlace:
    case kDirection:
      return at + 1 + 3 * sizeof(double);
    case kText:
    case kName:
    case kNamePart:
      return at + size(1);
    case kLongText:
      return at + size(2);
    case kLongerText:
    case kLongestText:
      return at + size(4);
    default:
      return at + 1;
  }
}

// Position of the last reference in the record at `body`, which refers to the transformation. 0 if there is none.
static size_t referenceToTransform(std::string_view data, size_t body, size_t end, size_t wordSize) {
  size_t reference = 0;
  for (size_t at = body; at < end && data[at] != kRecordEnd; at = behindWord(data, at, wordSize))
    if (data[at] == kReference) reference = at;
  return reference;
}

// Replaces the matrix of the body or adds a transformation record. `records` is the number of
// records in `data`, including the header record. The result is empty if the body, its reference
// or the end mark isn't found, or if there are several transformations, as it would be unclear
// which one to change.
std::string withTransform(std::string data, size_t records, const std::string& numbers, bool isTurned) {
  constexpr std::string_view bodyMark =
                                 "\x0D\x04"
                                 "body",
                             transformMark = "\x0D\x09transform",
                             endMark =
                                 "\x0E\x03"
                                 "End";
  const size_t wordSize = data.starts_with(binaryHeads[2]) ? 8 : 4, body = data.find(bodyMark);
  const size_t old = data.find(transformMark), end = data.rfind(endMark);
  if (body == data.npos || end == data.npos || old != data.rfind(transformMark)) return {};
  const auto word = [&](char mark, int64_t value) {
    return mark + std::string(reinterpret_cast<const char*>(&value), wordSize);
  };
  const size_t reference = referenceToTransform(data, body, end, wordSize);
  if (!reference) return {};
  const auto size = uint32_t(numbers.size());
  // The length has 4 bytes here even if integers have 8.
  const std::string text =
      char(kLongestText) + std::string(reinterpret_cast<const char*>(&size), sizeof size) + numbers;
  const char turned = isTurned ? kSet : kNotSet;
  // The body already has a transformation, so only its numbers and the flag right behind them are
  // replaced. The other flags of that record stay.
  if (data.compare(reference, 1 + wordSize, word(kReference, -1)) != 0) {
    size_t at = old;
    while (at < end && data[at] != kLongestText && data[at] != kRecordEnd) at = behindWord(data, at, wordSize);
    if (at >= end || data[at] != kLongestText) return {};
    const size_t behind = behindWord(data, at, wordSize);
    return data.replace(at, behind + 1 - at, text + turned);
  }
  int version = 0;
  // The lowest 4 bytes hold the version for both word sizes, as the data is little-endian.
  data.copy(reinterpret_cast<char*>(&version), sizeof version, binaryHeads[0].size());
  constexpr int withHistory = 700;  // the first version whose records refer to it
  // Inserted behind the reference, whose position therefore stays valid for the replacement below.
  data.insert(end, std::string(transformMark) + word(kReference, -1) +
                       (version < withHistory ? std::string() : word(kWhole, -1)) + text + turned + char(kNotSet) +
                       char(kNotSet) + char(kRecordEnd));
  // The new record is the last one: after 12 records, numbered 0 to 11, it is 12.
  return data.replace(reference, 1 + wordSize, word(kReference, int64_t(records)));
}

// False if the header is cut off, a text is longer than the data, a record is empty or there are
// no records. A missing end mark is accepted, but a last record without # is dropped.
static bool readTextBody(std::string_view text, int& version, std::vector<std::vector<std::string>>& records) {
  std::from_chars(text.data(), text.data() + text.size(), version);
  size_t at = 0;
  // Old versions have no line with product name and date.
  const int headLines = version < 200 ? 1 : version > 2400 && version < 20000 ? 4 : 3;
  for (int line = headLines; line > 0; --line) {
    at = text.find('\n', at);
    if (at == text.npos) return false;
    ++at;
  }
  int first = 0;  // some files number their records, not always from 0
  std::vector<std::string> words;
  bool isNumbered = false;
  while (at < text.size()) {
    if (isspace(uint8_t(text[at]))) {
      ++at;
      continue;
    }
    const size_t end = std::min(text.find_first_of(" \t\r\n", at), text.size());
    std::string_view word = text.substr(at, end - at);
    at = end;
    if (word.size() > 1 && word[0] == '@') {  // a text, preceded by its length
      size_t length = 0;
      std::from_chars(word.data() + 1, word.data() + word.size(), length);
      // Checked first, because substr() would silently return a shorter text.
      if (length > text.size() - std::min(end + 1, text.size())) return false;
      at = std::min(end + 1, text.size());
      word = text.substr(at, length);
      at += length;
      words.emplace_back(word);
    } else if (word == "#") {
      if (words.empty()) return false;
      records.push_back(std::move(words));
      words.clear();
      // Each record may bring its own number, as in "-5 body $6 #".
      isNumbered = false;
    } else if (words.empty() && !isNumbered && word.size() > 1 && word[0] == '-' && isdigit(uint8_t(word[1]))) {
      isNumbered = true;
      // Only the first record's number counts; the others are assumed to follow in order.
      if (records.empty()) std::from_chars(word.data() + 1, word.data() + word.size(), first);
    } else {
      // Either mark ends the reading, but only at the start of a record. Inside one it is an
      // ordinary word.
      if (words.empty() && (word.starts_with("End-of-") || word.starts_with("Begin-of-"))) break;
      words.emplace_back(word);
    }
  }
  // Makes references count from 0, like positions in `records`. If the first record is number 5,
  // $6 becomes $1, while $-1 stays. Nothing changes if numbering starts at 0.
  for (auto& record : records) {
    for (std::string& word : first ? std::span(record) : std::span<std::string>()) {
      int target = -1;
      if (word.size() < 2 || word[0] != '$') continue;
      std::from_chars(word.data() + 1, word.data() + word.size(), target);
      if (target >= first) word = "$" + std::to_string(target - first);
    }
  }
  return !records.empty();
}

// `records` should arrive empty, since the text reader recognizes the first record by that.
bool readBodyRecords(std::string_view data, int& version, std::vector<std::vector<std::string>>& records) {
  return isBinaryBody(data) ? readBinaryBody(data, version, records) : readTextBody(data, version, records);
}
