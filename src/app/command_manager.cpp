#include "app/command_manager.h"

#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/output.h"

static RxCmdManager* manager = nullptr;

RxCmdManager::RxCmdManager() { manager = this; }

RxCmdManager::~RxCmdManager() {
  for (const auto& command : registeredCommands_) odedRegCmds()->removeCmd(command.group, command.globalName);
  manager = nullptr;
}

RxCmdManager* RxCmdManager::instance() { return manager; }

OdResult RxCmdManager::registerCommand(CreateCommand* create, const OdString& group, const OdString& globalName,
                                       const OdString& localName, unsigned flags) {
  OdResult result =
      odedRegCmds()->addCommand(group, globalName, localName, flags, [create] { RxCmdManager::runCommand(create); });
  if (result == eOk) registeredCommands_.push_back({create, group, globalName});
  return result;
}

// A running command belongs to the document where it was started, even if it activates another one.
class RxCmdManager::Running {
 public:
  explicit Running(RxCommand* command) : command_(command), document_(kvDocManagerPtr()->curDocument()) {
    manager->runningCommands_[document_].push_back(command);
  }
  ~Running() {
    if (!manager) return;
    auto at = manager->runningCommands_.find(document_);
    std::erase(at->second, command_);
    if (at->second.empty()) manager->runningCommands_.erase(at);
  }

 private:
  RxCommand* command_;
  KvApDocument* document_;
};

std::unique_ptr<RxCommand> RxCmdManager::makeCommand(CreateCommand* create) {
  auto command = create();
  if (!manager) return command;
  const auto row = std::ranges::find(manager->registeredCommands_, create, &RegisteredCommand::create);
  if (row != manager->registeredCommands_.end()) command->globalName_ = row->globalName;
  return command;
}

void RxCmdManager::runCommand(CreateCommand* create) {
  if (!manager) return;
  const auto command = makeCommand(create);
  const Running running(command.get());
  if (command->execute() == RTERROR && !wasLeftOpen()) noteRefusal();  // after Enter or Esc the user just cancelled
}

RxCommand* RxCmdManager::currentCommand() {
  if (!manager) return nullptr;
  auto at = manager->runningCommands_.find(kvDocManagerPtr()->curDocument());
  return at == manager->runningCommands_.end() ? nullptr : at->second.back();
}
