#include "names/alias_editor_data.h"

#include "core/displayed_path.h"
#include "core/find_files.h"
#include "core/profile.h"
#include "core/text_file.h"
#include "core/translation.h"
#include "core/writing_failed.h"
#include "services/command_aliases.h"
#include "services/folders.h"
#include "windows/file_dialog.h"
#include "windows/message_box.h"

namespace {

constexpr Text caption{52189, L"Command Aliases"}, cantOpen{52196, L"The file cannot be opened."};
constexpr Text saved{52197, L"The alias file has been saved."}, badLine{52199, L"Invalid line in alias file: "};
constexpr Text ownPrograms{0, L"Shell commands are not imported from other files. Your own are unchanged."};

void tell(const Text& what) { KvUiMessageBox(caption, what); }

// Splits a line at its commas. Blanks before a comma belong to the field.
std::vector<OdString> fieldsOf(OdString line) {
  std::vector<OdString> fields;
  for (size_t comma; (comma = line.trim().find(L',')) != line.npos; line.erase(0, comma + 1)) {
    fields.push_back(line.left(int(comma)));
  }
  fields.push_back(line);
  return fields;
}

OdString withoutStar(const OdString& text) { return text.starts_with(L'*') ? text.mid(1) : text; }

// Index of the first entry with each name.
using Places = std::map<OdString, size_t, LessNoCase>;
template <class T>
Places placesOf(const std::vector<T>& entries) {
  Places places;
  for (size_t i = 0; i < entries.size(); ++i) places.emplace(entries[i].name, i);
  return places;
}

template <class T>
void put(std::vector<T>& entries, Places& places, T entry, bool merge) {
  const auto [place, isNew] = places.emplace(entry.name, entries.size());
  if (isNew || !merge) {
    entries.push_back(std::move(entry));
  } else {
    entries[place->second] = std::move(entry);
  }
}

// Files in the installation folder aren't modified: changes are saved in the user's profile folder.
OdString writablePath(const OdString& path) {
  return isShipped(path) ? joinPath(profileFolder(), fileName(path)) : path;
}

OdString askWhereToSave(const OdString& suggested) {
  CKvUiNavDialog dialog(CNavFilterArray{{L"pgp", L"*.pgp"}});
  dialog.SetCreatingFile(true);
  dialog.SetConfirmReplace(true);
  dialog.SetDefaultFileExtension(L"pgp");
  dialog.SetInitialFileName(suggested);
  return dialog.DoModal() == IDOK ? dialog.GetData(0) : OdString();
}

}  // namespace

CAECmdObj::Found CAECmdObj::findAlias(const OdString& name, const OdString& command, size_t& index) const {
  const auto at =
      std::ranges::find_if(aliases, [&](const CommandAliases& alias) { return equalNoCase(alias.name, name); });
  if (at == aliases.end()) return Found::kNothing;
  index = size_t(at - aliases.begin());
  return equalNoCase(at->command, command) ? Found::kSame : Found::kOtherCommand;
}

bool CAECmdObj::findShellCommand(const OdString& name, size_t& index) const {
  const auto at =
      std::ranges::find_if(shellCommands, [&](const ShellCommand& one) { return equalNoCase(one.name, name); });
  if (at != shellCommands.end()) index = size_t(at - shellCommands.begin());
  return at != shellCommands.end();
}

// ---- Alias file ----

bool CAECmdObj::readAliasFile(const OdString& path, bool merge) {
  OdString text;
  if (!readSupportFile(path, text)) {
    tell(cantOpen);
    return false;
  }
  const bool isOwn = isSamePath(path, commandAliasFile()) || isBelow(path, profileFolder());
  if (!merge) {
    aliases.clear();
    firstLine_.clear();
    lastLine_.clear();
    if (isOwn) shellCommands.clear();
    aliasFilePath = isOwn ? writablePath(path) : freePath(joinPath(profileFolder(), fileName(path)));
  }
  Places ofAliases = placesOf(aliases), ofShellCommands = placesOf(shellCommands);
  bool namesPrograms = false;
  OdString section;
  for (OdString& line : linesOf(text)) {
    if (line.trim().empty()) continue;
    if (line.starts_with(L';')) {
      const bool isFirst = line.find(L"Aliases Begin") != line.npos, isLast = line.find(L"Aliases End") != line.npos;
      if (!isFirst && !isLast && !line.ends_with(L';')) section = line;
      if (!merge && (isFirst || isLast)) (isFirst ? firstLine_ : lastLine_) = line;
      continue;
    }
    const bool isShellCommand = line.ends_with(L',');
    if (isShellCommand) line.pop_back();
    const std::vector<OdString> fields = fieldsOf(line);
    if (fields.size() != (isShellCommand ? 4u : 2u)) {
      kvutPrintf(L"\n%s%s", badLine, displayedPath(path));
      return false;
    }
    namesPrograms |= isShellCommand;
    if (isShellCommand && isOwn) {
      put(shellCommands, ofShellCommands, {fields[0], fields[1], fields[2], withoutStar(fields[3])}, merge);
    } else if (!isShellCommand) {
      put(aliases, ofAliases, {fields[0], withoutStar(fields[1]), section}, merge);
    }
  }
  if (namesPrograms && !isOwn) tell(ownPrograms);
  return true;
}

bool CAECmdObj::writeAliasFile(bool useCurrentPath) {
  OdString path = useCurrentPath ? aliasFilePath : askWhereToSave(fileName(aliasFilePath));
  if (path.empty()) return false;
  OdString text;
  if (!firstLine_.empty()) text += firstLine_ + L"\n";
  text += L"; [Operating System Commands]\n\n";
  for (const ShellCommand& one : shellCommands)
    text += formatText(L"%s,%s,%s,*%s,\n", one.name, one.command, one.flags, one.prompt);
  OdString heading;
  for (const CommandAliases& alias : aliases) {  // aliases without a heading belong to the section above
    const OdString usual = heading.empty() ? formatText(L"; [%s Command Aliases]", productName()) : heading;
    const OdString& own = alias.section.empty() ? usual : alias.section;
    if (!equalNoCase(own, heading)) text += own + L"\n";
    heading = own;
    text += formatText(L"%s,*%s\n", alias.name, alias.command);
  }
  if (!lastLine_.empty()) text += lastLine_ + L"\n";

  if (!writeSupportFile(path, text)) {
    KvUiMessageBox(caption, writingFailed(path).c_str());
    path = askWhereToSave(L"tarn.pgp");
    if (path.empty()) return false;
    if (!writeSupportFile(path, text)) {
      KvUiMessageBox(caption, writingFailed(path).c_str());
      return false;
    }
    aliasFilePath = path;
  }
  isModified = false;
  (currentProfile() / L"config").setText(L"PGP_PATH", absolutePath(path));
  tell(saved);
  return true;
}

// ---- Command list ----

static OdString quoted(const OdString& line) {
  const size_t first = line.find(L'"'), last = line.rfind(L'"');
  return first == last ? OdString() : OdString(line.substr(first + 1, last - first - 1));
}

void CAECmdObj::loadCommandList() {
  commandNames_.clear();
  OdString path = findSettingsFile(L"alias.pgc");
  if (path.empty()) return;
  while (!readCommandListFile(path, true)) {  // lets the user select another file if it can't be read
    CKvUiNavDialog dialog(CNavFilterArray{{L"pgc", L"*.pgc"}});
    dialog.SetInitialFileName(L"alias.pgc");
    if (dialog.DoModal() != IDOK) return;
    path = dialog.GetData(0);
  }
  commandListPath_ = path;
}

// Reads a file with one quoted command name per line. The first file can include others.
bool CAECmdObj::readCommandListFile(const OdString& path, bool followsIncludes) {
  OdString text;
  if (!readSupportFile(path, text)) {
    tell(cantOpen);
    return false;
  }
  std::vector<OdString> included;
  for (OdString& line : linesOf(text)) {
    if (line.trim().empty() || line.starts_with(L'/')) continue;
    if (line.find(L"#include") != line.npos) {
      OdString found;
      if (followsIncludes && kvedFindFile(quoted(line), found) == RTNORM) included.push_back(found);
    } else {
      commandNames_.push_back(line.find(L'"') == line.npos ? line : line.mid(1, line.getLength() - 2));
    }
  }
  for (const OdString& file : included) {
    if (!readCommandListFile(file, false)) break;
  }
  return true;
}

bool CAECmdObj::isKnownCommand(const OdString& name) const {
  return std::ranges::any_of(commandNames_, [&](const OdString& known) { return equalNoCase(known, name); });
}

bool CAECmdObj::addCommandName(const OdString& name) {
  commandNames_.push_back(name);
  if (commandListPath_.empty()) return true;  // known until the editor is closed
  const OdString path = writablePath(commandListPath_);
  OdString text;
  if (!readSupportFile(commandListPath_, text) || !writeSupportFile(path, text + formatText(L"\n\"%s\"", name))) {
    tell(cantOpen);
    return false;
  }
  commandListPath_ = path;
  return true;
}
