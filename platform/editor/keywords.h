// Keyword lists: "Copy Reference" holds the words that users type and commands compare with, "N T _Name Type" those of
// users, then those of commands.
#pragma once
#include <vector>

#include "core/text.h"

class KeywordList {
 public:
  KeywordList() = default;
  explicit KeywordList(std::wstring_view list);

  bool empty() const { return words_.empty(); }
  int count() const { return int(words_.size()); }
  // Position of the word that the answer means, from 0; -1 for none. Capitals alone or any beginning that reaches
  // the end of the first run of capitals will do; the first match in the list wins, an exact short form before it.
  // What `prompt` shows whole in its brackets does, too: "reference to Previous", "闭合" and "闭合(C)" for
  // "Close".
  int match(std::wstring_view answer, std::wstring_view prompt = {}) const;
  // What a click at an option of the prompt answers: also where the question takes any text and knows no keywords.
  OdString clicked(std::wstring_view option, std::wstring_view prompt) const;
  // "[标准(S)/等轴测(I)] <Standard>" tells the default as its options do: "<标准>".
  OdString withShownDefault(const OdString& prompt) const;
  bool isSettledBy(std::wstring_view typed) const;  // the short form of one, which no other begins with
  const OdString& globalWord(int i) const { return words_[size_t(i)].global; }  // spelled as in the list

 private:
  struct Word {
    OdString local, localShort, global, globalShort;
  };
  std::vector<Word> words_;
};
