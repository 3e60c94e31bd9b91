/*
 * Reads the alias file line by line and turns it into three things: plain aliases, which are
 * collected and handed over together at the end, and commands for programs and for system
 * variables, which are registered at once in a group of their own. Loading again first removes
 * that group, so nothing from the previous load remains. The commands run long after loading and
 * therefore keep copies of the line and file they came from.
 */
#include "services/command_aliases.h"

#include "core/at_start.h"
#include "core/child_process.h"
#include "core/displayed_path.h"
#include "core/find_files.h"
#include "core/profile.h"
#include "core/short_list.h"
#include "core/text_file.h"
#include "core/translation.h"
#include "core/variables.h"
#include "core/without_controls.h"
#include "editor/command_stack.h"
#include "editor/input.h"
#include "editor/refusal.h"
#include "services/folders.h"
#include "windows/message_box.h"

static constexpr const wchar_t* shippedFile = L"tarn.pgp";

OdString commandAliasFile() {
  const OdString chosen = (currentProfile() / L"config").text(L"PGP_PATH");
  // A file that is named in the profile but doesn't exist is treated as if none were named.
  return !chosen.empty() && fileExists(chosen) ? chosen : findSettingsFile(shippedFile);
}

static constexpr const wchar_t* aliasGroup = L"ALIASES";  // programs and system variables

// An alias file outside the profile folder may be written by others, so the user has to confirm each of its programs
// once.
static bool mayRun(const OdString& file, const OdString& line) {
  const ProfileKey agreed = fixedProfile() / L"AgreedPrograms";
  // The whole line is both key and value, so consent ends as soon as the line is changed in any
  // way, for example by another program or prompt.
  if (isBelow(file, profileFolder()) || isShipped(file) || agreed.text(line) == line) return true;
  constexpr Text question{0, L"This command is defined in %s and runs this program:\n› %s\nRun it?"};
  if (KvUiMessageBox(nullptr, formatText(question, displayedPath(file), line).c_str(), MB_YESNO | MB_ICONEXCLAMATION,
                     {L"Run", L"Don't run"}) != IDYES)
    return false;
  agreed.setText(line, line);
  return true;
}

// Parses "LS, ls -l, 0, *Folder: ,": an alias that runs a program of the operating system. The prompt asks for its
// arguments.
static void addProgram(const OdString& file, const OdString& line, std::vector<OdString>& leftOut) {
  std::vector<OdString> fields;
  // Runs up to and including the size, so that an empty last field counts: "LS,ls,0," has four
  // fields, the last of them empty.
  for (size_t at = 0; at <= line.size();) {
    const size_t end = std::min(line.find(L',', at), line.size());
    fields.push_back(OdString(line.substr(at, end - at)).trim());
    at = end + 1;
  }
  // Lines with fewer than four fields or without a name are dropped without a message.
  if (fields.size() < 4 || fields[0].empty()) return;
  if (kvedCmdLookup(fields[0])) return leftOut.push_back(withoutControls(fields[0]));  // commands can't be redefined
  constexpr int goesOnAlone = 1;
  // Tests one bit of the third field: 0 and 2 wait for the program, 1 and 3 don't. Text that isn't
  // a number counts as 0.
  const bool isWaitedFor = !(std::wcstol(fields[2].c_str(), nullptr, 10) & goesOnAlone);
  const OdString question = OdString(fields[3]).trimLeft(L"*");
  const auto run = [file, line, program = fields[1], question, isWaitedFor] {
    if (!mayRun(file, line)) return;
    OdString more;
    // Asks if the line has a prompt or names no program. Cancelling the prompt runs nothing.
    if ((!question.empty() || program.empty()) &&
        kvedGetString(true, L"\n" + (question.empty() ? OdString(L"Program:") : question) + L" ", more) != RTNORM) {
      return;
    }
    const std::string command = utf8(OdString(program + L" " + more).trim());
    constexpr double longest = 3600;
    if (command.empty()) return;
    // When waiting, error output is merged into the text that is printed below. Otherwise the
    // subshell goes to the background with its output discarded, so the shell returns at once.
    const std::string shell = isWaitedFor ? "exec 2>&1\n" + command : "(" + command + "\n) >/dev/null 2>&1 &";
    const ProgramAnswer answer = runProgram({"/bin/sh", "-c", shell}, {}, longest, true);
    kvutPrintf(L"\n%s", fromUtf8(answer.text));
    if (answer.exitCode) refuse(Text{0, L"\nThe program \"%s\" failed."}, fromUtf8(command));
  };
  odedRegCmds()->addCommand(aliasGroup, fields[0].upper(), fields[0].upper(), 0, run);
}

// An alias of a system variable asks for its value, like the variable's name.
static void addVariable(const OdString& name, const SystemVariable& variable) {
  const OdEdCommand* setvar = kvedCmdLookup(L"_SETVAR");
  if (!setvar || kvedCmdLookup(name)) return;
  // Holds a reference to the variable, which therefore has to exist as long as the command does.
  const auto run = [&variable, ask = setvar->function] {
    kvedSetLastVar(variable.name, true);
    ask();
  };
  odedRegCmds()->addCommand(aliasGroup, name.upper(), name.upper(), setvar->flags, run);
}

// Lines that begin with a semicolon are comments. Lines that end with a comma define programs of the operating system.
void loadCommandAliases() {
  // Must come before the file is read: a program left over from the last load would be found as an
  // existing command and its line ignored.
  odedRegCmds()->removeGroup(aliasGroup);
  odedRegCmds()->setAliases({});
  // Ignores case, so "l" and "L" are one alias, and the later line wins.
  std::map<OdString, OdString, LessNoCase> aliases;
  std::vector<OdString> leftOut;
  OdString text;
  const OdString file = commandAliasFile();
  readSupportFile(file, text);
  for (OdString& line : linesOf(text)) {
    line.trim();
    const size_t comma = line.find(L',');
    if (line.starts_with(L';') || comma == line.npos) continue;
    if (line.ends_with(L',')) {
      addProgram(file, line.left(line.getLength() - 1), leftOut);
      continue;
    }
    // "L, *LINE" gives the name "L" and the command "LINE", without blanks and asterisk.
    const OdString name = line.left(int(comma)).trim(), command = line.mid(int(comma) + 1).trim(L" \t*");
    // A command takes precedence over a system variable of the same name.
    const SystemVariable* variable = kvedCmdLookup(command) ? nullptr : findVariable(command);
    if (variable && !name.empty())
      addVariable(name, *variable);
    else if (!name.empty() && !command.empty())
      aliases[name] = command;
  }
  odedRegCmds()->setAliases(std::move(aliases));
  printNames(Text{0, L"\nExternal programs in the alias file ignored because commands with these names exist: %s"},
             leftOut);
}

static const AtStart connected([] {
  constexpr int aliasFile = 16;
  computeVariable(
      L"RE-INIT", [] { return OdResBuf(RTSHORT, 0); },
      [](const OdResBuf& what) {
        // Tests the bit, so sums that contain 16 reload the aliases too. Other values are accepted
        // without effect.
        if (what.integer() & aliasFile) loadCommandAliases();
        return true;
      });
});
