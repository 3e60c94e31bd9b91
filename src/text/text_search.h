// Finds and replaces within a single text. Searches the visible letters; format codes around and between them are
// preserved. Search text with control codes, such as "%%c20", finds the symbols they represent.
#pragma once
#include <optional>
#include <vector>

#include "graphics/text_layout.h"
#include "tables/kept_fields.h"

struct SearchOptions {
  bool matchCase = false, wholeWords = false, wildcards = false;
  bool accentsDiffer = false, widthsDiffer = false;  // distinguishes é from e, and full-width from half-width letters
};

class SearchedText {
 public:
  SearchedText() = default;
  SearchedText(const OdString& contents, bool hasCodes);

  OdString shown() const;
  int find(const OdString& wanted, const SearchOptions& options);  // returns the number of matches
  int count() const { return int(matches_.size()); }
  bool isAllFound() const;  // nothing but spaces remains

  void replace(int match, const OdString& text) { matches_[size_t(match)].replacement = text; }
  const OdString& contentsBefore() const { return contents_; }
  OdString contents() const;                           // with all replacements so far
  std::pair<size_t, size_t> placeOf(int match) const;  // start and end in contents(), for matches not yet replaced
  // Position in contents() of a part of the original text; nullopt if a replacement overlaps its ends.
  std::optional<PartOfText> placeOfPart(size_t begin, size_t end) const;

 private:
  struct Match {
    size_t first, end;  // indexes of letters
    std::optional<OdString> replacement;
  };
  OdString newTextOf(const Match& match) const;
  // Returns the end of the match, or `first` if there is none.
  size_t matchAt(size_t first, const OdString& wanted, const SearchOptions& options) const;

  OdString contents_;
  bool hasCodes_ = false;
  std::vector<VisibleLetter> letters_;
  OdString folded_;  // letters normalised for comparison, depending on the options
  std::vector<Match> matches_;
};
