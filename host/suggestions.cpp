#include "suggestions.h"

#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/session.h"
#include "host_commands.h"
#include "windows/controls.h"
#include "windows/pictures.h"

namespace {

enum Mode { kSuggests = 4, kShowsPictures = 8, kWithoutVariables = 16 };

bool holds(const OdString& name, const OdString& typed) { return name.find(typed) != name.npos; }

std::vector<PopupList::Row> suggestionsFor(const OdString& typed, int mode) {
  const auto pictureOf = [&](const OdString& name) { return mode & kShowsPictures ? commandPicture(name) : HBITMAP(); };
  std::vector<PopupList::Row> rows, others;
  std::set<OdString> known;
  const auto offer = [&](const OdString& name, const wchar_t* kind) {
    if (!holds(name, typed) || !known.insert(name).second) return;
    const bool begins = name.starts_with(typed);
    if (begins || typed.size() > 1) (begins ? rows : others).push_back({name, kind, pictureOf(name)});
  };
  // The command that Enter would run comes first.
  const OdEdCommand* meant = odedRegCmds()->lookup(typed);
  if (meant && meant->localName.upper() != typed) {
    rows.push_back({meant->localName.upper(), typed, pictureOf(meant->localName)});
    known.insert(meant->localName.upper());
  }
  const size_t first = rows.size();
  for (const auto& command : odedRegCmds()->commands())
    if (const OdString name = command->localName.upper(); !isUnavailable(name)) offer(name, L"");
  for (const SystemVariable& variable : systemVariables())
    if (!(mode & kWithoutVariables)) offer(variable.name, L"variable");
  const auto byName = [](const auto& a, const auto& b) {
    return std::tie(a.remark, a.text) < std::tie(b.remark, b.text);
  };
  std::sort(rows.begin() + long(first), rows.end(), byName);
  std::ranges::sort(others, byName);
  rows.insert(rows.end(), others.begin(), others.end());
  return rows;
}

}  // namespace

Suggestions::Suggestions(const CEdit& line, std::function<void(const OdString&)> run) : line_(line) {
  list_.chosen = [this, run](int row) { run(OdString(list_.row(row).text)); };
}

void Suggestions::follow() {
  if (list_.isOpen() && line_.GetWindowText() == shownFor_) return;
  shownFor_ = line_.GetWindowText();
  const OdString typed = line_.GetWindowText().upper();
  const int mode = shortVariable(L"AUTOCOMPLETEMODE");
  const bool isName = !typed.empty() && typed.find_first_of(L" ('\"!") == typed.npos && !iswdigit(wint_t(typed[0]));
  if (!(mode & kSuggests) || !isName || session().isBusy()) return close();
  std::vector<PopupList::Row> rows = suggestionsFor(typed, mode);
  if (rows.empty() || (rows.size() == 1 && rows[0].text == typed)) return close();
  const CRect line = line_.GetWindowRect();
  list_.open(std::move(rows), {line.left, line.top - 2}, true);
}

bool Suggestions::takeKey(int key) {
  if (!list_.isOpen()) return false;
  if (key == VK_UP || key == VK_DOWN) {
    list_.step(key == VK_UP ? -1 : 1);
    return true;
  }
  if (key != VK_TAB) return false;
  const OdString name = list_.row(std::max(list_.current(), 0)).text;
  line_.SetWindowText(name);
  line_.SetSel(name.getLength(), -1);
  close();
  return true;
}

OdString Suggestions::chosen() const {
  return list_.isOpen() && list_.current() >= 0 ? list_.row(list_.current()).text : OdString();
}
