// A drawing with its command line, for tests: answers are typed in, what is shown comes out.
#pragma once
#include <gtest/gtest.h>

#include "core/variables.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/input_queue.h"
#include "editor/output.h"
#include "editor/session.h"

class CommandLine : public testing::Test {
 protected:
  CommandLine() {
    showCommandLine([this](const OdString& text) { shown += text; });
    document = kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Drawing1");
  }
  ~CommandLine() override {
    odedRegCmds()->removeGroup(L"TEST");
    kvDocManagerPtr()->close(document);
    showCommandLine([](const OdString&) {});
  }

  void type(const OdString& text) { document->input().type(text); }
  void command(const wchar_t* name, uint32_t flags, std::function<void()> function) {
    odedRegCmds()->addCommand(L"TEST", name, name, flags, std::move(function));
  }
  // Everything typed so far is read as commands.
  void runAll() {
    while (runNextCommand()) {
    }
  }
  bool wasShown(const wchar_t* text) const { return shown.find(text) != shown.npos; }

  KvApDocument* document;
  OdString shown;
};
