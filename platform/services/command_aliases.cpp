#include "services/command_aliases.h"

#include "core/path.h"
#include "core/profile.h"
#include "core/text_file.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "services/folders.h"

OdString commandAliasFile() {
  const OdString chosen = (currentProfile() / L"config").text(L"PGP_PATH");
  if (!chosen.empty() && fileExists(chosen)) return chosen;
  OdString found;
  kvedFindFile(L"tarn.pgp", found);
  return found;
}

// Remarks begin with a semicolon. Lines that end with a comma name programs of the operating system, not commands.
void loadCommandAliases() {
  std::map<OdString, OdString, LessNoCase> aliases;
  OdString text;
  readSupportFile(commandAliasFile(), text);
  for (OdString& line : linesOf(text)) {
    line.trim();
    const size_t comma = line.find(L',');
    if (line.starts_with(L';') || line.ends_with(L',') || comma == line.npos) continue;
    const OdString name = line.left(int(comma)).trim(), command = line.mid(int(comma) + 1).trim(L" \t*");
    if (!name.empty() && !command.empty()) aliases[name] = command;
  }
  odedRegCmds()->setAliases(std::move(aliases));
}

static const bool connected = [] {
  constexpr int aliasFile = 16;
  computeVariable(
      L"RE-INIT", [] { return OdResBuf(RTSHORT, 0); },
      [](const OdResBuf& what) {
        if (what.integer() & aliasFile) loadCommandAliases();
        return true;
      });
  return true;
}();
