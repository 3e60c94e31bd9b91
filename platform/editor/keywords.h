// Keyword lists: "Copy Reference _Copy Reference" holds the words a user types, then the ones commands compare with.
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
  // A word that `prompt` shows whole in its brackets does, too, also where the list knows only its beginning: "Center"
  // for "Ce".
  int match(std::wstring_view answer, std::wstring_view prompt = {}) const;
  bool isSettledBy(std::wstring_view typed) const;  // the short form of one, which no other begins with
  const OdString& globalWord(int i) const { return words_[size_t(i)].global; }  // spelled as in the list

 private:
  struct Word {
    OdString local, localShort, global, globalShort;
  };
  std::vector<Word> words_;
};
