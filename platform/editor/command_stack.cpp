#include "editor/command_stack.h"

static std::wstring key(const OdString& name) { return name.upper(); }

OdResult OdEdCommandStack::addCommand(const OdString& group, const OdString& globalName, const OdString& localName,
                                      uint32_t flags, std::function<void()> function) {
  if (globalName.empty() || !function) return eInvalidInput;
  for (const auto& command : commands_) {
    if (equalNoCase(command->group, group) && equalNoCase(command->globalName, globalName)) return eInvalidInput;
  }
  commands_.push_back(std::make_unique<OdEdCommand>(
      OdEdCommand{group, globalName, localName.empty() ? globalName : localName, flags, std::move(function)}));
  enter(*commands_.back());
  return eOk;
}

// The command registered last goes first, and the earlier one comes back when it is removed.
void OdEdCommandStack::enter(OdEdCommand& command) {
  byGlobal_[key(command.globalName)] = &command;
  byLocal_[key(command.localName)] = &command;
}

template <class Which>
static OdResult removeWhere(std::vector<std::unique_ptr<OdEdCommand>>& commands, Which which) {
  return std::erase_if(commands, which) ? eOk : eKeyNotFound;
}

OdResult OdEdCommandStack::removeCmd(const OdString& group, const OdString& globalName) {
  return reindex(removeWhere(commands_, [&](const auto& command) {
    return equalNoCase(command->group, group) && equalNoCase(command->globalName, globalName);
  }));
}
OdResult OdEdCommandStack::removeGroup(const OdString& group) {
  return reindex(removeWhere(commands_, [&](const auto& command) { return equalNoCase(command->group, group); }));
}
OdResult OdEdCommandStack::reindex(OdResult result) {
  byGlobal_.clear(), byLocal_.clear();
  for (const auto& command : commands_) enter(*command);
  return result;
}

const OdEdCommand* OdEdCommandStack::lookup(const OdString& typed) const {
  const size_t start = typed.find_first_not_of(L"._'");
  if (start == typed.npos) return nullptr;
  const bool onlyGlobal = typed.substr(0, start).find(L'_') != typed.npos;
  const OdString name = key(typed.mid(int(start)));
  auto find = [](const auto& index, const OdString& name) -> const OdEdCommand* {
    auto at = index.find(name);
    return at == index.end() ? nullptr : at->second;
  };
  if (const OdEdCommand* command = onlyGlobal ? nullptr : find(byLocal_, name)) return command;
  if (const OdEdCommand* command = find(byGlobal_, name)) return command;
  auto alias = aliases_.find(name);
  if (alias == aliases_.end() || equalNoCase(alias->second, name)) return nullptr;
  const OdEdCommand* command = find(byLocal_, key(alias->second));
  return command ? command : find(byGlobal_, key(alias->second));
}

OdEdCommandStack* odedRegCmds() {
  static OdEdCommandStack* const stack = new OdEdCommandStack;
  return stack;
}
