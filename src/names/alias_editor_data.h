// Data of ALIASEDIT: aliases of commands and operating system commands, as stored in the alias file, and the list of
// known commands.
#pragma once
#include <vector>

#include "core/text.h"

class CAECmdObj {
 public:
  struct CommandAliases {
    OdString name, command;
    OdString section;  // comment line that starts the section in the file
  };
  struct ShellCommand {
    OdString name, command, flags, prompt;
  };
  std::vector<CommandAliases> aliases;
  std::vector<ShellCommand> shellCommands;
  bool isModified = false;   // unsaved changes
  bool confirmSave = false;  // ask before overwriting aliases or the file
  OdString aliasFilePath;    // in the user's profile: other files aren't modified

  enum class Found { kNothing, kSame, kOtherCommand };
  Found findAlias(const OdString& name, const OdString& command, size_t& index) const;
  bool findShellCommand(const OdString& name, size_t& index) const;

  // Shows a message if the file is invalid, and keeps the entries before the error. Operating system commands are only
  // read from the user's own files, because they could run any program.
  bool readAliasFile(const OdString& path, bool merge = false);
  // Writes to the current path or asks for another one, which then becomes the active alias file.
  bool writeAliasFile(bool useCurrentPath);

  void loadCommandList();
  bool isKnownCommand(const OdString& name) const;
  bool addCommandName(const OdString& name);  // shows a message and returns false if it couldn't be saved

 private:
  bool readCommandListFile(const OdString& path, bool followsIncludes);

  OdString firstLine_, lastLine_;  // comment lines "Aliases Begin" and "Aliases End"
  std::vector<OdString> commandNames_;
  OdString commandListPath_;
};
