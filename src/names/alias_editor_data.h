// What ALIASEDIT edits: the short names of commands and of programs, as their file holds them, and the known commands.
#pragma once
#include <vector>

#include "core/text.h"

class CAECmdObj {
 public:
  struct CommandAliases {
    OdString name, command;
    OdString section;  // the remark before it, which heads its group in the file
  };
  struct ShellCommand {
    OdString name, command, flags, prompt;
  };
  std::vector<CommandAliases> aliases;
  std::vector<ShellCommand> shellCommands;
  bool isModified = false;   // since the file was written
  bool confirmSave = false;  // asks before something is defined anew or written
  OdString aliasFilePath;    // the user's own: what came with the program or from others stays as it is

  enum class Found { kNothing, kSame, kOtherCommand };
  Found findAlias(const OdString& name, const OdString& command, size_t& index) const;
  bool findShellCommand(const OdString& name, size_t& index) const;

  // A message tells what is wrong with the file; what stands before the fault is taken. Files of others give no shell
  // commands: they could run anything.
  bool readAliasFile(const OdString& path, bool merge = false);
  // Into its own file, or another that is asked for. It is the one in use from then on.
  bool writeAliasFile(bool useCurrentPath);

  void loadCommandList();
  bool isKnownCommand(const OdString& name) const;
  bool addCommandName(const OdString& name);  // false after a message: it couldn't be written

 private:
  bool readCommandListFile(const OdString& path, bool followsIncludes);

  OdString firstLine_, lastLine_;  // "Aliases Begin" and "Aliases End"
  std::vector<OdString> commandNames_;
  OdString commandListPath_;
};
