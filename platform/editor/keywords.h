// Keyword lists: "Copy Reference" contains the words that users type and commands compare with. With an underscore, as
// in "N T _Name Type", the first half is localized and the second half contains the global words.
#pragma once
#include <string_view>
#include <vector>

#include "core/text.h"

class KeywordList {
 public:
  KeywordList() = default;
  explicit KeywordList(std::wstring_view list);

  bool empty() const { return words_.empty(); }
  int count() const { return int(words_.size()); }
  // Index of the keyword that matches the answer, or -1. Accepts the capital letters alone, or any abbreviation that
  // includes the first run of capitals. An exact short form takes precedence, then the first match. Also accepts an
  // option as `prompt` shows it in brackets: "reference to Previous", or "闭合" and "闭合(C)" for "Close".
  int match(std::wstring_view answer, std::wstring_view prompt = {}) const;
  // The answer for a click on an option of the prompt. Also works if the prompt accepts any text and has no keywords.
  OdString clicked(std::wstring_view option, std::wstring_view prompt) const;
  // Translates the default at the end of a prompt like its options: "[标准(S)/等轴测(I)] <Standard>" becomes "…
  // <标准>".
  OdString withShownDefault(const OdString& prompt) const;
  // Whether this is the short form of a keyword and no other keyword begins with it.
  bool isSettledBy(std::wstring_view typed) const;
  const OdString& globalWord(int i) const { return words_[size_t(i)].global; }  // as spelled in the list

 private:
  struct Word {
    OdString local, localShort, global, globalShort;
  };
  std::vector<Word> words_;
};

// The options that a prompt shows in brackets: "[All/Center/Window]". Only the last brackets before the default value
// count, since names in the text may contain brackets too. Returns views into `prompt`.
std::vector<std::wstring_view> shownOptions(std::wstring_view prompt);
// Converts a translated option to its keyword: "实体" at "[?/实体(S)]" becomes "S", if S is a keyword of the prompt.
// Other answers are returned unchanged.
OdString withLettersOfOption(const OdString& answer, std::wstring_view prompt, const KeywordList& words);
