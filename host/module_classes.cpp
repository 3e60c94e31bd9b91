#include "module_classes.h"

#include "editor/command_stack.h"
#include "services/system.h"

namespace {

constexpr const wchar_t* group = L"TARN_MODULE_CLASSES";

constexpr struct {
  const wchar_t* name;
  const char* commandClass;
  unsigned flags;
} classes[] = {
    {L"ZOOM", "CKvZoomCmd", kTransparentCommand | kUsesPickSet | kRedrawCommand},
    {L"-PAN", "tarn_PanCmd", kTransparentCommand | kRedrawCommand},
    {L"PAN", "tarn_PanCmd", kTransparentCommand | kRedrawCommand},
    {L"MLEADER", "CKvMLeaderCmd", 0},
    {L"MLEADERALIGN", "CKvMLeaderAlignCmd", kUsesPickSet | kRedrawCommand},
    {L"MLEADERCOLLECT", "CKvMLeaderCollectCmd", kUsesPickSet | kRedrawCommand},
    {L"MLEADEREDIT", "CKvMLeaderEditCmd", kUsesPickSet | kRedrawCommand},
    {L"MLEADERSTYLE", "CKvMLeaderStyleCmd", 0},
};

}  // namespace

void addModuleClasses() {
  auto* commandOf = CLmSystem::instance().getValue<std::function<void()>(const char*)>(L"CommandOfClass");
  if (!commandOf) throw std::logic_error("The command module doesn't offer its classes");
  for (const auto& row : classes) {
    odedRegCmds()->addCommand(group, row.name, row.name, row.flags, commandOf(row.commandClass));
  }
}

void removeModuleClasses() { odedRegCmds()->removeGroup(group); }
