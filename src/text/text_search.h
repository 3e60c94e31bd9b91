// Finding and replacing in one text. What is searched are the letters as they are read; format codes around and between
// them stay where they are. Who types control codes, as in "%%c20", looks for these.
#pragma once
#include <optional>
#include <vector>

#include "graphics/text_layout.h"
#include "tables/kept_fields.h"

struct SearchOptions {
  bool matchCase = false, wholeWords = false, wildcards = false;
  bool accentsDiffer = false, widthsDiffer = false;  // é and e; full and half letters of Chinese fonts
};

class SearchedText {
 public:
  SearchedText() = default;
  SearchedText(const OdString& contents, bool hasCodes);

  OdString shown() const;
  int find(const OdString& wanted, const SearchOptions& options);  // how many there are
  int count() const { return int(matches_.size()); }
  bool isAllFound() const;  // beside blanks there is nothing else

  void replace(int match, const OdString& text) { matches_[size_t(match)].replacement = text; }
  const OdString& contentsBefore() const { return contents_; }
  OdString contents() const;                           // with what was replaced so far
  std::pair<size_t, size_t> placeOf(int match) const;  // where it begins and ends there, unless it was replaced itself
  // Where this part of the old contents stands there; nothing when what was replaced reaches over its ends.
  std::optional<PartOfText> placeOfPart(size_t begin, size_t end) const;

 private:
  struct Match {
    size_t first, end;  // letters
    std::optional<OdString> replacement;
  };
  OdString newTextOf(const Match& match) const;
  size_t matchAt(size_t first, const OdString& wanted, const SearchOptions& options) const;  // its end, or `first`

  OdString contents_;
  bool hasCodes_ = false;
  std::vector<VisibleLetter> letters_;
  OdString folded_;  // the letters, made equal where the options want it
  std::vector<Match> matches_;
};
