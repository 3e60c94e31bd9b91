#include "tables/kept_fields.h"

#include <cwctype>

#include "core/translation.h"
#include "core/without_controls.h"
#include "tables/field_evaluation.h"

// The digits and separators before and after the part of a number that a field shows. In "1.5 m", where the field shows
// the 1, that is nothing before it and ".5" after it.
static std::pair<OdString, OdString> restOfNumber(const OdString& text, size_t begin, size_t end) {
  const auto isDigit = [&](size_t at) { return at < text.size() && std::iswdigit(text[at]); };
  const auto isSign = [&](size_t at) {
    constexpr std::wstring_view blanks = L" '’\u00a0\u2009\u202f";
    const bool isThousands = isDigit(at + 1) && isDigit(at + 2) && isDigit(at + 3) && !isDigit(at + 4);
    return at < text.size() &&
           (text[at] == L'.' || text[at] == L',' || (isThousands && blanks.find(text[at]) != blanks.npos));
  };
  size_t from = begin, to = end;
  while (isDigit(from - 1) || (isSign(from - 1) && isDigit(from - 2))) --from;
  while (isDigit(to) || (isSign(to) && isDigit(to + 1))) ++to;
  return {text.substr(from, begin - from), text.substr(end, to - end)};
}

FieldText fieldAfterReplacing(const FieldText& field, const OdDbDatabase* drawing, const OdString& before,
                              const OdString& now, const PlaceOfPart& placeOfPart) {
  FieldText changed = field;
  changed.code.clear();
  OdString codes, result;  // codes collected since the last visible part, and their current result
  size_t shownFrom = 0, copied = 0;
  const auto takeCodes = [&](size_t shownTo) {  // adds the collected codes, which show the text up to here
    if (codes.empty()) return true;
    const std::optional<PartOfText> place = placeOfPart(shownFrom, shownTo);
    if (!place) return false;
    // If the user types 1200 over a field that shows 1 and the text "000" after it, they mean this number: the field is
    // removed.
    if (place->isTyped || restOfNumber(before, shownFrom, shownTo) != restOfNumber(now, place->begin, place->end)) {
      codes.clear();
      result.clear();
      return true;
    }
    const OdString part(now.substr(place->begin, place->end - place->begin));
    if (part != before.substr(shownFrom, shownTo - shownFrom) && !equalNoCase(part, result)) return false;
    changed.code += now.substr(copied, place->begin - copied) + codes;
    copied = place->end;
    codes.clear();
    result.clear();
    return true;
  };
  for (const FieldPart& part : evaluateField(field, nullptr, drawing).parts) {
    if (!part.code.empty()) {
      codes += part.code;
      result += part.text;
      continue;
    }
    const size_t at = before.find(part.text, shownFrom);
    if (at == before.npos || !takeCodes(at)) return {};
    shownFrom = at + part.text.size();
  }
  if (!takeCodes(before.size())) return {};
  changed.code += now.substr(copied);
  return changed;
}

FieldText visibleField(const FieldText& field, const OdDbDatabase* drawing) {
  FieldText visible = field;
  visible.moments = kOnDemand;  // keeps the last results
  const FieldResult shown = evaluateField(visible, nullptr, drawing);
  visible.code.clear();
  visible.moments = field.moments;
  for (const FieldPart& part : shown.parts) {
    const bool isSeen = part.text.find_first_not_of(blanks) != part.text.npos;
    visible.code += isSeen && !part.code.empty() ? part.code : part.text;
  }
  return visible;
}

// Text is split between words, not within them. That applies only to scripts with upper and lower case, since others
// don't separate words with blanks. Format codes end a word, too.
static bool isInWord(const OdString& text, size_t at) {
  const auto isLetter = [](wchar_t c) { return std::iswupper(c) || std::iswlower(c); };
  const bool isBehindCode = at > 1 && (text[at - 2] == L'\\' || text[at - 2] == L'%');  // after "\P" or "%%u"
  return at > 0 && at < text.size() && isLetter(text[at - 1]) && isLetter(text[at]) && !isBehindCode;
}

// The common beginning and end of both texts, rounded to whole words, count as unchanged. Everything between was typed,
// even where it is the same.
FieldText fieldAfterTyping(const FieldText& field, const OdDbDatabase* drawing, const OdString& before,
                           const OdString& now) {
  size_t front = size_t(std::ranges::mismatch(before, now).in1 - before.begin()), back = 0;
  const size_t most = std::min(before.size(), now.size()) - front;
  while (back < most && before[before.size() - back - 1] == now[now.size() - back - 1]) ++back;
  while (isInWord(before, front) || isInWord(now, front)) --front;
  while (isInWord(before, before.size() - back) || isInWord(now, now.size() - back)) --back;
  const auto placeOfPart = [&](size_t begin, size_t end) -> std::optional<PartOfText> {
    if (end <= front) return PartOfText{begin, end};
    const size_t moved = now.size() - before.size();  // unsigned overflow is fine if it became shorter
    if (begin >= before.size() - back) return PartOfText{begin + moved, end + moved};
    return PartOfText{0, 0, true};
  };
  return fieldAfterReplacing(visibleField(field, drawing), drawing, before, now, placeOfPart);
}
