#include "windows/main_window.h"

#include "windows/window.h"

namespace {

struct MainWindows {
  CWnd frame, view, commandLine;
  MainWindows() {
    frame.Create(L"Frame", L"", WS_POPUP | WS_VISIBLE | WS_CAPTION | WS_SYSMENU, {0, 0, 1280, 800}, nullptr, 0);
    view.Create(L"View", L"", WS_CHILD | WS_VISIBLE, {0, 0, 1280, 700}, &frame, 1);
    commandLine.Create(L"CommandLine", L"", WS_CHILD | WS_VISIBLE, {0, 700, 1280, 800}, &frame, 2);
    for (const CWnd* one : {&frame, &view, &commandLine}) one->window()->isPlain = true;
  }
};

MainWindows& windows() {
  static MainWindows* windows = new MainWindows;  // never deleted, since destructors of other statics may use it
  return *windows;
}

}  // namespace

CWnd* mainFrame() { return &windows().frame; }
CWnd* drawingView() { return &windows().view; }
CWnd* commandLineWindow() { return &windows().commandLine; }
