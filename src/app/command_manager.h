// Registers the module's commands with the host, and knows which of them run in which document.
#pragma once
#include "app/command.h"

class KvApDocument;

class RxCmdManager {
 public:
  using CreateCommand = Maker<RxCommand>;

  RxCmdManager();
  ~RxCmdManager();  // takes every registered command away from the host
  RxCmdManager(const RxCmdManager&) = delete;
  static RxCmdManager* instance();  // null before the module starts and after it stops

  // eInvalidInput without a create function; else what the host answers. Only accepted commands are remembered.
  OdResult registerCommand(CreateCommand* create, const OdString& group, const OdString& globalName,
                           const OdString& localName, unsigned flags);

  // A command object that knows its name: the first that its class was registered with.
  static std::unique_ptr<RxCommand> makeCommand(CreateCommand* create);
  // Makes a command object, runs it and deletes it, also when it throws. Does nothing without a manager.
  static void runCommand(CreateCommand* create);

  // The innermost command that runs in the current document, or null. With a type: null when it is another one.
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
  std::map<KvApDocument*, std::vector<RxCommand*>> runningCommands_;  // the innermost last
};
