/*
 * Plays a transcript: lines without a mark are typed as input, and the marked lines between them
 * check the output, entities and values, write files or change settings. runTranscript() sends the
 * output of the program to Transcript::hear() and lets it fetch its input from Transcript::next(),
 * which first works through the marked lines up to the next line to type. Both use the same
 * position and the same collected output. A failed check is thrown as a Difference and kept by
 * next(), which then supplies no more input. run() executes the commands and adds checks of its
 * own after each one.
 */
#include "transcript.h"

#include <array>
#include <cwctype>
#include <filesystem>
#include <fstream>
#include <span>
#include <sstream>

#include "core/overwrite_test_hook.h"
#include "core/path.h"
#include "core/run_mode.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/styles/annotation_scale.h"
#include "database/symbol_tables.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/keywords.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "editor/session.h"
#include "foreign_ids.h"
#include "host/drawings.h"
#include "host/host_commands.h"
#include "host/lines.h"
#include "object_line.h"
#include "saves_at_prompts.h"
#include "services/folders.h"
#include "windows/cwnd.h"
#include "windows/device_context.h"
#include "windows/dialog_script.h"
#include "windows/help_window.h"
#include "windows/window_actions.h"

namespace fs = std::filesystem;

namespace {

using Lines = std::vector<std::string>;

Lines splitLines(const std::string& text) {
  Lines lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

// A file that can't be read gives an empty text, so a missing transcript fails because it checks
// nothing.
std::string readText(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Returns a diff: missing lines start with "-", additional ones with "+".
std::string difference(const Lines& expected, const Lines& got) {
  const size_t n = expected.size(), m = got.size();
  // common[i][j] is the largest number of lines that the rest of `expected` from i and the rest of
  // `got` from j have in common, in order. The additional row and column stay 0 for the ends.
  // Filling starts at the end because each cell needs those after it.
  std::vector<std::vector<int>> common(n + 1, std::vector<int>(m + 1));
  for (size_t i = n; i-- > 0;) {
    for (size_t j = m; j-- > 0;) {
      common[i][j] =
          isSameLine(expected[i], got[j]) ? common[i + 1][j + 1] + 1 : std::max(common[i + 1][j], common[i][j + 1]);
    }
  }
  std::string text;
  // Follows the table from the start. On a tie the expected line goes first: with a, b expected
  // and a, c found, the result is a, then "- b", then "+ c".
  for (size_t i = 0, j = 0; i < n || j < m;) {
    if (i < n && j < m && isSameLine(expected[i], got[j])) {
      text += "    " + got[j] + "\n";
      ++i;
      ++j;
    } else if (i < n && (j == m || common[i + 1][j] >= common[i][j + 1])) {
      text += "  - " + expected[i++] + "\n";
    } else {
      text += "  + " + got[j++] + "\n";
    }
  }
  return text;
}

// The first failed check.
struct Difference {
  // Index in the transcript from 0; runTranscript() adds 1 when it prints it.
  size_t line;
  std::string text;
};

// A kind of named object, with the word for asking about a single one, the word for listing them
// all, and a function that finds the table or dictionary that holds them.
struct Names {
  const char *one, *many;
  OdDbObjectId (*container)(const OdDbDatabase&);
};
// value() looks up its words here, so a new kind of object needs only a new entry, provided
// contents() can read its container.
const Names namedThings[] = {
    {"layer", "layers", [](const OdDbDatabase& d) { return d.getLayerTableId(); }},
    {"linetype", "linetypes", [](const OdDbDatabase& d) { return d.getLinetypeTableId(); }},
    {"textstyle", "textstyles", [](const OdDbDatabase& d) { return d.getTextStyleTableId(); }},
    {"dimstyle", "dimstyles", [](const OdDbDatabase& d) { return d.getDimStyleTableId(); }},
    {"block", "blocks", [](const OdDbDatabase& d) { return d.getBlockTableId(); }},
    {"view", "views", [](const OdDbDatabase& d) { return d.getViewTableId(); }},
    {"ucs", "ucss", [](const OdDbDatabase& d) { return d.getUCSTableId(); }},
    {"viewport", "viewports", [](const OdDbDatabase& d) { return d.getViewportTableId(); }},
    {"application", "applications", [](const OdDbDatabase& d) { return d.getRegAppTableId(); }},
    {"group", "groups", [](const OdDbDatabase& d) { return d.getGroupDictionaryId(); }},
    {"layout", "layouts", [](const OdDbDatabase& d) { return d.getLayoutDictionaryId(); }},
    {"mlinestyle", "mlinestyles", [](const OdDbDatabase& d) { return d.getMLStyleDictionaryId(); }},
    {"mleaderstyle", "mleaderstyles", [](const OdDbDatabase& d) { return d.getMLeaderStyleDictionaryId(); }},
    {"tablestyle", "tablestyles", [](const OdDbDatabase& d) { return d.getTableStyleDictionaryId(); }},
    {"material", "materials", [](const OdDbDatabase& d) { return d.getMaterialDictionaryId(); }},
    {"visualstyle", "visualstyles", [](const OdDbDatabase& d) { return d.getVisualStyleDictionaryId(); }},
    {"scale", "scales", [](const OdDbDatabase& d) { return d.getScaleListDictionaryId(); }},
};

// Gives names with ids from a symbol table or a dictionary. If the id can be opened as neither,
// the list is empty.
std::vector<std::pair<OdString, OdDbObjectId>> contents(OdDbObjectId container) {
  std::vector<std::pair<OdString, OdDbObjectId>> all;
  if (auto table = open<OdDbSymbolTable>(container)) {
    for (OdDbObjectId id : table->newIterator()) all.emplace_back(open<OdDbSymbolTableRecord>(id)->getName(), id);
  } else if (auto dictionary = open<OdDbDictionary>(container)) {
    for (auto& [name, id] : dictionary->entries()) {
      const auto scale = open<OdDbScale>(id);  // the dictionary key of a scale is only its position
      all.emplace_back(scale ? scale->scaleName() : name, id);
    }
  }
  return all;
}

// Removes the first word from the text and returns it. Words with blanks are in quotation marks.
std::string takeWord(std::string& text) {
  const bool quoted = text.starts_with('"');
  // The search starts after an opening quotation mark. From "my layer" red, with the quotation
  // marks, the word is my layer and red remains. Without a closing mark or blank, the whole text
  // is the word and nothing remains.
  const size_t end = text.find(quoted ? '"' : ' ', quoted);
  const std::string word = text.substr(quoted, end - quoted);
  // If only blanks follow, find_first_not_of() returns npos, and substr() would throw for a start
  // beyond the end.
  text = end == text.npos ? "" : text.substr(std::min(text.find_first_not_of(' ', end + 1), text.size()));
  return word;
}

// Saves the drawing, closes and reopens it, to find data that is only kept in memory.
OdString saveAndOpen() {
  KvApDocument* document = kvDocManagerPtr()->curDocument();
  // Without a changed drawing there is nothing to test, and the empty result counts as success.
  if (!document || !isChanged(document)) return {};
  // The path is determined before closing, since `document` can't be used afterwards. An unnamed
  // drawing gets a name in the working folder of the test.
  const OdString name = document->fileName(), path = name.empty() ? joinPath(currentFolder(), L"reopened.dwg") : name;
  if (!save(planSaving(document, path)).problem.empty()) return {};  // fails if another unnamed drawing was saved there
  kvDocManagerPtr()->close(document);
  OdString warning;
  const OdString problem = openDrawing(path, warning);
  return problem + warning;
}

// Path of a user file that a command has replaced or deleted without asking. Ignores backups and files of the program.
std::string replacedFile;
void noteReplaced(const std::string& path) {
  const auto names = [&](std::string_view own) { return path.find(own) != path.npos; };
  const bool isOwn = std::ranges::any_of(std::array{".bak", "KvTpCatalog", "SourceCache", "DgnSetups"}, names);
  // Only files below the current folder count, which is the scratch folder during a test. A later
  // file overwrites the name of an earlier one until run() clears it.
  if (!isOwn && path.starts_with(fs::current_path().string())) replacedFile = path;
}

// Holds the transcript and the state of its checks. run() is the main loop, while next() and
// hear() are the callbacks for input and output. `at_` moves only forwards, and once `failed_` is
// set next() gives no more lines.
class Transcript {
 public:
  explicit Transcript(const std::string& path) : lines_(splitLines(readText(path))) {}

  std::optional<Difference> run() {
    while (runNextCommand()) {
      // After a failure the loop goes on without checks until no command is left.
      if (failed_) continue;
      // The initializers run in this order: the replaced file is copied before saveAndOpen() can
      // note one of its own, and foreign ids are searched for in the reopened drawing.
      const std::string replaced = replacedFile, lost = reopens_ ? utf8(saveAndOpen()) : "", stray = findForeignId();
      replacedFile.clear();  // ignores files that saveAndOpen() has replaced
      // `at_` is already behind the line typed last, so at_ - 1 is the line to blame.
      if (!(lost + stray).empty()) failed_ = Difference{at_ - 1, "  " + lost + stray + ".\n"};
      // Comes second, so it takes precedence over a problem with reopening.
      if (!replaced.empty()) failed_ = Difference{at_ - 1, "  Replaced or removed unasked: " + replaced + ".\n"};
    }
    if (!failed_ && failedActions()) failed_ = Difference{lines_.size() - 1, "  This can't be done:\n"};
    for (const OdString& fault : missingControls())
      if (!failed_) failed_ = Difference{lines_.size(), "  " + utf8(fault) + ".\n"};
    // Without any "=", ">" or "?" line a transcript would pass whatever the commands did.
    if (!failed_ && !checked_) failed_ = Difference{lines_.size(), "  It checks nothing.\n"};
    return failed_;
  }

  // Returns the next line to type. Returns false after a failed check, which cancels all pending prompts.
  bool next(std::string& typed) {
    // The exceptions end here, so that they don't pass through the code that asked for the line.
    try {
      // Tested before the next checks, so that the failure is reported for the line that caused
      // it.
      if (failedActions()) throw Difference{at_ - 1, "  This can't be done:\n"};
      checkHelp();
      return !failed_ && findTyped(typed);
    } catch (const Difference& difference) {
      failed_ = difference;
      return false;
    }
  }

  void hear(const OdString& text) {
    said_ += utf8(text);
    question_ += text;
    // Keeps what follows the last line break. Without one, rfind() returns npos, and npos + 1 is
    // 0, so nothing is erased.
    question_.erase(0, question_.rfind(L'\n') + 1);
    // The output can arrive in pieces, and a colon at the end shows that the prompt is complete.
    // checkOptions() sets `failed_` instead of throwing, as next() isn't there to catch it.
    if (OdString(text).trimRight().ends_with(L':')) checkOptions();
  }
  std::string lastWords() const {
    Lines lines = splitLines(said_);
    std::string text;
    // At most the last eight lines, and only of the output that no ">" check has taken yet.
    for (size_t i = lines.size() > 8 ? lines.size() - 8 : 0; i < lines.size(); ++i) text += "  | " + lines[i] + "\n";
    return text;
  }

 private:
  // Checks that the help of a dialog can say what its command does.
  void checkHelp() {
    Window* dialog = focusWindow();
    while (dialog && dialog->parent) dialog = dialog->parent;
    // Only dialogs with a help button are checked.
    if (!dialog || dialog->kind != L"Dialog" || !dialog->find(IDHELP)) return;
    const CommandHelp help = helpOnCommand(helpTopic);
    if (help.name.empty()) throw Difference{at_ - 1, "  No command runs, so this dialog needs a helpTopic.\n"};
    if (help.description.empty())
      throw Difference{at_ - 1, "  resources/commands.txt lacks " + utf8(help.name) + ".\n"};
  }

  // Checks that each option of the prompt can be chosen by clicking, and that no other option is chosen by a click or
  // by its capital letters.
  void checkOptions() {
    const KeywordList* words = session().words;
    if (!words || words->empty() || failed_) return;
    const std::vector<std::wstring_view> shown = shownOptions(question_);
    const auto clicked = [&](std::wstring_view option) { return words->match(words->clicked(option, question_)); };
    // Reduces an option to its capitals and digits, so "eXit" is tried as "X".
    const auto typed = [&](std::wstring_view option) {
      OdString capitals;
      for (wchar_t c : option) capitals += std::iswupper(wint_t(c)) || std::iswdigit(wint_t(c)) ? OdString(1, c) : L"";
      return words->match(capitals);
    };
    for (std::wstring_view option : shown) {
      const int meant = clicked(option);
      // Another shown option that leads to the same keyword, by a click or by its capitals, makes
      // this one ambiguous. The same text shown twice is no conflict.
      const bool isTaken = std::ranges::any_of(shown, [&](std::wstring_view other) {
        return other != option && (clicked(other) == meant || typed(other) == meant);
      });
      if (meant < 0 || isTaken)
        failed_ = Difference{at_ - 1, "  A click doesn't choose \"" + utf8(OdString(option)) + "\".\n"};
    }
  }

  // Runs the checks before the next line to type.
  bool findTyped(std::string& typed) {
    // Marked lines are handled here without typing anything, and each branch moves `at_` on. An
    // empty line has no mark, so it is typed as an empty answer.
    while (at_ < lines_.size()) {
      const std::string& line = lines_[at_];
      if (line.starts_with("= ") || line.starts_with("> ") || line.starts_with("? ")) {
        check(line[0]);
      } else if (line.starts_with("< ")) {
        const fs::path file = line.substr(2);
        // A relative path is resolved in the scratch folder, and missing folders are made, as
        // ofstream doesn't do that.
        fs::create_directories(fs::absolute(file).parent_path());
        std::ofstream(file) << takeContent();
      } else if (line.starts_with("--language ")) {
        if (!setLanguage(line.substr(11).c_str())) throw Difference{at_, "  There is no such language.\n"};
        ++at_;
      } else if (line == "--dark") {
        useDarkColors(true);
        ++at_;
      } else if (line == "--window") {
        setRunMode(RunMode::kWindow);
        ++at_;
      } else if (line == "--save") {
        if (saveDuringCommand().empty()) throw Difference{at_, "  It has no file of its own.\n"};
        ++at_;
      } else if (line == "--reopen") {
        reopens_ = true;
        ++at_;
      } else if (line.starts_with("--numbers ")) {
        onFound = [this, file = line.substr(10)](const OdString& caption, int number, bool isEntry) {
          // When a typed line is being run, `at_` is already one further, which makes it the
          // number of that line counted from 1.
          std::ofstream(file, std::ios::app)
              << at_ << '\t' << (isEntry ? "entry" : "control") << '\t' << number << '\t' << utf8(caption) << '\n';
        };
        ++at_;
      } else {
        typed = line;
        // From here on "unsaid" no longer sees the output checked earlier. `said_` is kept, so
        // output that no ">" line has examined remains available to later checks.
        justChecked_.clear();
        ++at_;
        return true;
      }
    }
    return false;
  }

  void check(char kind) {
    checked_ = true;
    if (kind == '=') return checkEntities();
    if (kind == '>') return checkOutput();
    checkValue();
  }

  // Takes all following lines that start with the mark, and removes it.
  Lines take(const char* mark) {
    Lines lines;
    // Leaves `at_` at the first line without the mark.
    for (; at_ < lines_.size() && lines_[at_].starts_with(mark); ++at_) lines.push_back(lines_[at_].substr(2));
    return lines;
  }
  // Returns the contents of a file: the following lines that start with "| ".
  std::string takeContent() {
    ++at_;
    std::string text;
    // Looks for "|" without the blank, so that an empty line of the file can be written as a lone
    // "|".
    for (; at_ < lines_.size() && lines_[at_].starts_with("|"); ++at_) {
      text += lines_[at_].size() > 2 ? lines_[at_].substr(2) + "\n" : "\n";
    }
    return text;
  }

  void checkEntities() {
    const size_t first = at_;
    Lines expected = take("= ");
    // "= nothing" expects that there are no entities at all.
    if (expected == Lines{"nothing"}) expected.clear();
    // The block chosen by "? block" applies to one group of "=" lines. After that, a null id again
    // means model space and the layouts.
    const Lines got = entityLines(std::exchange(block_, {}));
    if (!isSame(expected, got)) throw Difference{first, difference(expected, got)};
  }

  // An expected line "..." matches any number of objects.
  static bool isSame(std::span<const std::string> expected, std::span<const std::string> got) {
    // Compares line by line up to the first "...", which needs the search below.
    while (!expected.empty() && expected[0] != "...") {
      if (got.empty() || !isSameLine(expected[0], got[0])) return false;
      expected = expected.subspan(1);
      got = got.subspan(1);
    }
    if (expected.empty()) return got.empty();
    // Lets "..." stand for 0, 1, 2 and more lines until the rest fits. With "..." and "circle"
    // expected and a line, an arc and a circle found, i = 2 succeeds. The last round, with i equal
    // to the size, lets it take everything.
    for (size_t i = 0; i <= got.size(); ++i) {
      if (isSame(expected.subspan(1), got.subspan(i))) return true;
    }
    return false;
  }

  void checkOutput() {
    const Lines said = splitLines(said_);
    size_t from = 0;
    while (at_ < lines_.size() && lines_[at_].starts_with("> ")) {
      // The dots on both sides let the expected text be any part of a line.
      const std::string expected = "..." + lines_[at_].substr(2) + "...";
      while (from < said.size() && !isSameLine(expected, said[from])) ++from;
      // `from` stays on the line that matched, so several expected texts can be found in the same
      // line, but they have to come in the order of the output.
      if (from == said.size()) throw Difference{at_, "  This was not said:\n  - " + lines_[at_].substr(2) + "\n"};
      ++at_;
    }
    // Output that was checked can't satisfy a later ">" line, but "unsaid" still has to search it.
    justChecked_ += std::exchange(said_, {});
  }

  void checkValue() {
    const size_t line = at_;
    std::string expected = lines_[at_].substr(2);
    const std::string what = takeWord(expected);
    // value() also removes the name from `expected` or replaces it with the content of a file, so
    // the comparison has to come after this call.
    const std::string got = value(what, expected);
    // For "file", takeContent() has already moved on behind the content. The other kinds take up
    // one line.
    if (at_ == line) ++at_;
    if (!isSameLine(expected, got)) throw Difference{line, "  - " + expected + "\n  + " + got + "\n"};
  }

  // Returns the actual value. Removes the name of the object from the start of `expected`.
  std::string value(const std::string& what, std::string& expected) {
    OdResBuf variable;
    const OdDbDatabase* drawing = curDatabase();
    const OdString name = fromUtf8(what);
    // Variables come first, but only for words without lower-case letters. An unknown one falls
    // through to the words below.
    if (name == name.upper() && kvedGetVar(name.c_str(), variable) == RTNORM) return variableValue(variable);
    if (what == "file") {
      const std::string name = takeWord(expected);
      expected = takeContent();
      std::string text = fs::exists(name) ? readText(name) : "no file";
      std::erase(text, '\r');  // ignore different line endings
      return text;
    }
    // A condition that holds returns the expected text itself, so that the comparison in
    // checkValue() succeeds; any other text makes it fail. "nofile" does the same.
    if (what == "unsaid") return (justChecked_ + said_).find(expected) == said_.npos ? expected : "it was";
    if (what == "nofile") return fs::exists(expected) ? "there is one" : expected;
    if (what == "selected") return std::to_string(kvedSSGetFirst().length());
    if (what == "count") return count(expected);
    for (const Names& names : namedThings) {
      // Without a drawing no entry fits, and the message at the end is returned.
      if (!drawing || (what != names.one && what != names.many)) continue;
      const auto all = contents(names.container(*drawing));
      if (what == names.many) return listOf(all);
      const OdString name = fromUtf8(takeWord(expected));
      for (const auto& [candidate, id] : all) {
        if (!equalNoCase(candidate, name)) continue;
        // Remembers the block for the "=" lines that follow. The line itself then passes, as its
        // own expected text is returned.
        if (what == "block") block_ = id;
        return what == "block" ? expected : valuesLine(id);
      }
      return "there is none";
    }
    return "nobody knows what " + what + " is";
  }

  static std::string listOf(const std::vector<std::pair<OdString, OdDbObjectId>>& all) {
    std::string text;
    for (const auto& [name, id] : all) {
      // Names with blanks get quotation marks, the form that takeWord() reads.
      text += (text.empty() ? "" : " ") + (name.find(L' ') == name.npos ? utf8(name) : "\"" + utf8(name) + "\"");
    }
    return text;
  }

  static std::string count(std::string& expected) {
    // For "circle 3" this counts the lines that start with "circle " and leaves 3 as the expected
    // value. The blank keeps longer class names with the same start from counting. With only "3",
    // the empty type counts every entity.
    const std::string type = expected.find(' ') == expected.npos ? "" : takeWord(expected) + " ";
    int number = 0;
    for (const std::string& line : entityLines()) number += line.starts_with(type);
    return std::to_string(number);
  }

  Lines lines_;
  // Index of the next line that has been neither typed nor checked.
  size_t at_ = 0;
  std::string said_;         // output since the last check
  std::string justChecked_;  // output that the last checks have examined, until the next line is typed
  OdString question_;        // the last line of the output
  OdDbObjectId block_;       // block whose entities the next "=" lines describe
  bool checked_ = false;
  bool reopens_ = false;
  std::optional<Difference> failed_;
};

// Temporary working folder of a test, deleted afterwards. Contains copies of the files in the folder that is named like
// the test.
class ScratchFolder {
 public:
  explicit ScratchFolder(const fs::path& transcript) {
    std::string name = fs::temp_directory_path() / "transcript-XXXXXX";
    if (!mkdtemp(name.data())) throw std::runtime_error("No temporary folder can be made");
    path_ = name;
    // For tests/a.txt the files come from the folder tests/a, if there is one.
    const fs::path files = fs::path(transcript).replace_extension(), work = path_ / "work";
    fs::create_directory(work);  // a subfolder, as files in the temporary folder itself don't count as a project
    if (fs::is_directory(files)) fs::copy(files, work, fs::copy_options::recursive | fs::copy_options::copy_symlinks);
    // The current folder belongs to the whole process, so relative paths in the transcript and in
    // the commands lead here.
    fs::current_path(work);
  }
  ~ScratchFolder() {
    // Leaves the folder before it is deleted, so that the process doesn't stay in a folder that is
    // gone.
    fs::current_path("/");
    std::error_code ignored;
    // The form with an error code doesn't throw for a file that can't be removed, which would end
    // the program in a destructor.
    fs::remove_all(path_, ignored);
  }

 private:
  fs::path path_;
};

}  // namespace

bool runTranscript(const std::string& path) {
  // Has to come before ScratchFolder changes the current folder, as a relative path would then
  // lead elsewhere.
  const fs::path file = fs::absolute(path);
  Transcript transcript(file);
  ScratchFolder folder(file);
  showCommandLine([&](const OdString& text) { transcript.hear(text); });
  // The wrapper may split a line into several answers, so next() isn't necessarily called for each
  // prompt.
  takeLinesFrom(savingAtPrompts(path, [&](std::string& line) { return transcript.next(line); }));
  kvedSetEnv(L"ToolPalettePath", joinPath(currentFolder(), L"ToolPalette"));  // separate palettes for each test
  kvedSetEnv(L"TemplatePath", currentFolder());
  // The folder is copied into the function now, so later changes of the current folder don't
  // affect the variable.
  computeVariable(L"DGNMAPPINGPATH", [own = currentFolder()] { return OdResBuf(RTSTR, own); });
  onUnconfirmedOverwrite = noteReplaced;
  newDrawing();
  const std::optional<Difference> failed = transcript.run();
  if (!failed) return true;
  printf("%s:%zu\n%s%s", path.c_str(), failed->line + 1, failed->text.c_str(), transcript.lastWords().c_str());
  return false;
}
