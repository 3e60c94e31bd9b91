/*
 * Registers commands and finds them by typed name. The list that owns the commands and the set of
 * group-and-name keys change together, so a duplicate is refused without searching the list.
 * Registration and removal only mark the two lookup maps as outdated; the next lookup rebuilds
 * them before it reads their raw pointers, which may point to removed commands until then.
 */
#include "editor/command_stack.h"

static std::wstring key(const OdString& name) { return name.upper(); }
// The line break separates the parts: without it, group AB with name C and group A with name BC
// would share a key.
static std::wstring key(const OdString& group, const OdString& name) { return key(group) + L'\n' + key(name); }

OdResult OdEdCommandStack::addCommand(const OdString& group, const OdString& globalName, const OdString& localName,
                                      uint32_t flags, std::function<void()> function) {
  // The insertion must stay last, so that a call refused for an empty name or function leaves no
  // key that blocks a later registration.
  if (globalName.empty() || !function || !names_.insert(key(group, globalName)).second) return eInvalidInput;
  commands_.push_back(std::make_unique<OdEdCommand>(
      OdEdCommand{group, globalName, localName.empty() ? globalName : localName, flags, std::move(function)}));
  isIndexed_ = false;
  return eOk;
}

OdResult OdEdCommandStack::removeCmd(const OdString& group, const OdString& globalName) {
  if (!names_.erase(key(group, globalName))) return eKeyNotFound;
  commands_.erase(std::ranges::find_if(commands_, [&](const auto& command) {
    return equalNoCase(command->globalName, globalName) && equalNoCase(command->group, group);
  }));
  isIndexed_ = false;
  return eOk;
}
OdResult OdEdCommandStack::removeGroup(const OdString& group) {
  const size_t removed = std::erase_if(commands_, [&](const auto& command) {
    // The group is compared first, since erasing the key is a side effect that must not reach
    // other groups.
    return equalNoCase(command->group, group) && names_.erase(key(command->group, command->globalName));
  });
  isIndexed_ = false;
  return removed ? eOk : eKeyNotFound;
}

// If several commands have the same name, the one registered last is used; the earlier one is used again when that is
// removed.
void OdEdCommandStack::index() const {
  if (std::exchange(isIndexed_, true)) return;
  byGlobal_.clear();
  byLocal_.clear();
  for (const auto& command : commands_) {
    byGlobal_[key(command->globalName)] = command.get();
    byLocal_[key(command->localName)] = command.get();
  }
}

const OdEdCommand* OdEdCommandStack::lookup(const OdString& typed) const {
  const size_t start = typed.find_first_not_of(L"._'");
  if (start == typed.npos) return nullptr;
  index();
  // For '_ZOOM the prefix is '_ and the name ZOOM; the underscore skips the local names.
  const bool onlyGlobal = typed.substr(0, start).find(L'_') != typed.npos;
  const OdString name = key(typed.mid(int(start)));
  auto find = [](const auto& index, const OdString& name) -> const OdEdCommand* {
    auto at = index.find(name);
    return at == index.end() ? nullptr : at->second;
  };
  if (const OdEdCommand* command = onlyGlobal ? nullptr : find(byLocal_, name)) return command;
  if (const OdEdCommand* command = find(byGlobal_, name)) return command;
  auto alias = aliases_.find(name);
  // An alias is followed once, not on to another alias. Its target may be a local name even after
  // an underscore.
  if (alias == aliases_.end() || equalNoCase(alias->second, name)) return nullptr;
  const OdEdCommand* command = find(byLocal_, key(alias->second));
  return command ? command : find(byGlobal_, key(alias->second));
}

OdEdCommandStack* odedRegCmds() {
  static OdEdCommandStack* const stack = new OdEdCommandStack;
  return stack;
}
