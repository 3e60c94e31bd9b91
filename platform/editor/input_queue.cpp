#include "editor/input_queue.h"

void InputQueue::typeInto(Items& items, std::wstring_view characters, KeysAt keysAt) {
  if (items.empty() || !items.back().typed || items.back().isPasted || items.back().keysAt != keysAt) {
    items.push_back({true, {}});
    items.back().keysAt = keysAt;
  }
  for (wchar_t c : characters) {
    if (c != L'\r') items.back().answer.text += c;
  }
}

void InputQueue::type(std::wstring_view characters) {
  ++received_;
  typeInto(items_, characters);
}

void InputQueue::typeLine(std::wstring_view line, KeysAt keysAt) {
  ++received_;
  typeInto(items_, line, keysAt);
}

void InputQueue::paste(std::wstring_view characters, bool isOfCommand) {
  ++received_;
  items_.push_back({true, {}, false, isOfCommand ? Item::kForCommand : Item::kYes});
  items_.back().answer.text = characters;
}

bool InputQueue::dropPasted(bool onlyOfCommand) {
  return std::erase_if(items_, [&](const Item& item) {
           return onlyOfCommand ? item.isPasted == Item::kForCommand : item.isPasted != Item::kNo;
         }) > 0;
}

bool InputQueue::dropRestOfPaste() {
  if (items_.empty()) return false;
  const Item& next = items_.front();
  if (next.isPasted != Item::kYes || !next.isBegun || next.rest().empty()) return false;
  items_.pop_front();
  return true;
}

bool InputQueue::hasPasted() const {
  return std::ranges::any_of(items_, [](const Item& item) { return item.isPasted != Item::kNo; });
}

void InputQueue::takePasted(InputQueue& other) {
  const auto isMeant = [](const Item& item) { return item.isPasted == Item::kYes; };
  std::ranges::copy_if(other.items_, std::back_inserter(items_), isMeant);
  received_ += size_t(std::erase_if(other.items_, isMeant));
}

void InputQueue::runMacro(std::wstring_view macro) {
  ++received_;
  // If the previous macro is still waiting for an answer, cancel it.
  if (!urgent_.empty() && urgent_.front().isPause && equalNoCase(macro.substr(0, 2), L"^C")) urgent_.clear();
  bool open = false;  // typed text that isn't terminated yet
  for (size_t i = 0; i < macro.size(); ++i) {
    const wchar_t control = macro[i] == L'^' && i + 1 < macro.size() ? foldCase(macro[i + 1]) : L'\0';
    if (control == L'P') {  // "^P" toggles the echo in old macros; ignore it
      ++i;
      continue;
    }
    if (control == L'C') {
      Answer escape;
      escape.kind = Answer::kEscape;
      urgent_.push_back({false, escape});
      ++i;
      open = false;
      continue;
    }
    if (macro[i] == L'\\' && !open) {
      urgent_.push_back({false, {}, true});
      continue;
    }
    const wchar_t c = macro[i] == L';' ? L'\n' : macro[i];
    typeInto(urgent_, {&c, 1});
    open = c != L'\n' && c != L' ';
  }
  if (open) typeInto(urgent_, L"\n");
}

void InputQueue::add(Answer answer) {
  ++received_;
  items_.push_back({false, std::move(answer)});
}

void InputQueue::answer(const OdString& text) {
  ++received_;
  items_.push_back({false, {}, false, Item::kYes});
  items_.back().answer.text = text;
  items_.back().answer.isLiteral = true;
}

// Index where an answer with expressions ends: the first space outside parentheses, or the end of a comment. npos if
// incomplete.
static size_t endOfExpressions(std::wstring_view text) {
  int depth = 0;
  bool isQuoted = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const wchar_t c = text[i];
    if (isQuoted && c == L'\\') {
      ++i;
    } else if (c == L'"') {
      isQuoted = !isQuoted;
    } else if (isQuoted) {
      continue;
    } else if (c == L';') {
      i = std::min(text.find(L'\n', i), text.size()) - 1;
    } else if (c == L'(' || c == L')') {
      depth += c == L'(' ? 1 : -1;
    } else if (depth <= 0 && (c == L' ' || c == L'\t' || c == L'\n')) {
      const size_t next = std::min(text.find_first_not_of(L" \t", i), text.size() - 1);
      if (text[next] != L';') return i;
      i = next - 1;
    }
  }
  return text.npos;
}

std::optional<Answer> InputQueue::takeGiven(AnswerEnd end, bool nothingFollows) {
  return takeFrom(items_, end, nothingFollows);
}

std::optional<Answer> InputQueue::takeInPause(AnswerEnd end, bool nothingFollows) {
  auto answer = takeGiven(end, nothingFollows);
  tookMacro_ = false;
  static constexpr std::array passing{Answer::kMove, Answer::kRest, Answer::kKeys};
  const bool isOver = answer && std::ranges::find(passing, answer->kind) == passing.end();
  if (isOver) urgent_.pop_front();
  if (isOver && answer->kind == Answer::kEscape) urgent_.clear();
  return answer;
}

void InputQueue::Item::drop(size_t count) {
  isBegun = true;
  taken += std::min(count, answer.text.size() - taken);
  if (taken < answer.text.size() / 2) return;
  answer.text.erase(0, taken);
  taken = 0;
}

std::optional<Answer> InputQueue::take(AnswerEnd end, bool nothingFollows) {
  wanted_ = end;
  if (!urgent_.empty() && urgent_.front().isPause) return takeInPause(end, nothingFollows);
  auto answer = takeFrom(urgent_, end, nothingFollows || !items_.empty());
  tookMacro_ = answer.has_value();
  if (answer) return answer;
  return takeGiven(end, nothingFollows);
}

void InputQueue::dropLine() {
  Items& items = tookMacro_ ? urgent_ : items_;
  if (!std::exchange(endedAtBlank_, false) || items.empty() || !items.front().typed) return;
  const size_t end = items.front().rest().find(L'\n');
  items.front().drop(end == OdString::npos ? end : end + 1);
}

std::optional<Answer> InputQueue::takeFrom(Items& items, AnswerEnd end, bool nothingFollows) {
  const bool oneKey = end == AnswerEnd::kKey || end == AnswerEnd::kKeyLine;
  while (!items.empty()) {
    Item& item = items.front();
    if (!item.typed) {
      Answer answer = std::move(item.answer);
      items.pop_front();
      if (oneKey && answer.isText()) {
        items.push_front({true, {}});
        items.front().answer.text = answer.text + L"\n";
        continue;
      }
      return answer;
    }
    const std::wstring_view text = item.rest();
    if (text.empty()) {
      items.pop_front();
      continue;
    }
    std::vector<Answer> keys;
    if (const size_t length = item.keysAt ? item.keysAt(text, end, keys) : 0) {
      item.drop(length);
      for (; !keys.empty(); keys.pop_back()) items.push_front({false, std::move(keys.back())});
      continue;
    }
    if (oneKey) {
      Answer key;
      if (text[0] != L'\n') key.text = text.substr(0, 1);
      const bool endsLine = end == AnswerEnd::kKeyLine && !key.text.empty() && text.substr(1).starts_with(L'\n');
      item.drop(endsLine ? 2 : 1);
      return key;
    }
    const bool last = items.size() == 1 && !nothingFollows;
    const bool isExpression = end == AnswerEnd::kBlank && (text.starts_with(L'(') || text.starts_with(L"!("));
    const bool mayGoOn = isExpression && item.isPasted != Item::kForCommand;  // an expression may span several lines
    size_t length = text.npos;
    if (isExpression) length = endOfExpressions(mayGoOn ? text : text.substr(0, text.find(L'\n') + 1));
    if (length == text.npos && !mayGoOn) length = text.find_first_of(end == AnswerEnd::kBlank ? L" \t\n" : L"\n");
    const auto isKey = [&](size_t at) { return item.keysAt(text.substr(at), end, keys) > 0; };
    size_t key = item.keysAt && end == AnswerEnd::kBlank && !isExpression ? 1 : text.npos;
    while (key < std::min(length, text.size()) && !isKey(key)) ++key;
    const bool endsAtKey = key < std::min(length, text.size());
    if (endsAtKey) length = key;
    if (length == text.npos && last) return {};
    if (end == AnswerEnd::kLine && lengthOfAnswer) length = lengthOfAnswer(text.substr(0, length));
    Answer answer;
    answer.text = text.substr(0, length);
    answer.isPasted = item.isPasted != Item::kNo;
    answer.isLiteral = item.isPasted == Item::kForCommand;
    endedAtBlank_ = length < text.size() && text[length] != L'\n';
    item.drop(length == text.npos || endsAtKey ? length : length + 1);
    if (item.rest().empty()) items.pop_front();
    return answer;
  }
  return {};
}
