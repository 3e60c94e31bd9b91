// Registers the module's commands with the host and keeps track of running commands per document.
#pragma once
#include "app/command.h"

class KvApDocument;

class RxCmdManager {
 public:
  using CreateCommand = Maker<RxCommand>;

  RxCmdManager();
  ~RxCmdManager();  // unregisters all commands
  RxCmdManager(const RxCmdManager&) = delete;
  static RxCmdManager* instance();  // null before the module has started and after it was stopped

  // Returns eInvalidInput if `create` is null, else the host's result.
  OdResult registerCommand(CreateCommand* create, const OdString& group, const OdString& globalName,
                           const OdString& localName, unsigned flags);
  int registeredCount() const { return int(registeredCommands_.size()); }

  // Creates a command object and sets its name: the first one registered for the class.
  static std::unique_ptr<RxCommand> makeCommand(CreateCommand* create);
  // Creates, executes and deletes a command object. Does nothing if there is no manager.
  static void runCommand(CreateCommand* create);

  // The innermost running command of the current document, or null. With a type: null if it has another type.
  static RxCommand* currentCommand();
  template <class Command>
  static Command* current() {
    return dynamic_cast<Command*>(currentCommand());
  }

 private:
  struct RegisteredCommand {
    CreateCommand* create;
    OdString group, globalName;
  };
  class Running;
  std::vector<RegisteredCommand> registeredCommands_;
  std::map<KvApDocument*, std::vector<RxCommand*>> runningCommands_;  // innermost last
};
