#include "editor/session.h"

#include "core/upcalls.h"
#include "core/variables.h"
#include "database/database.h"
#include "editor/coordinates.h"
#include "editor/cursor_picture.h"
#include "editor/document.h"
#include "windows/dialog.h"

OdDbDatabase* EditorSession::database() const { return document ? document->database() : nullptr; }

InputQueue& EditorSession::currentInput() {
  for (auto program = programs.rbegin(); program != programs.rend(); ++program) {
    if (!(*program)->brokenOff) return (*program)->queue;
  }
  return input;
}

UcsPoint::operator OdGePoint3d() const { return kvdbWcs2Ucs(world_); }
UcsPoint& UcsPoint::operator=(const OdGePoint3d& ucs) {
  world_ = kvdbUcs2Wcs(ucs);
  return *this;
}

OdString cursorPicture;

EditorSession& session() {
  static EditorSession* const withoutDrawing = new EditorSession;
  KvApDocument* document = kvDocManagerPtr()->curDocument();
  return document ? document->session() : *withoutDrawing;
}

namespace {

OdResBuf commandsActive() {
  constexpr int plain = 1, transparent = 2, dialog = 8, expression = 32;
  int bits = modalWindows().empty() ? 0 : dialog;
  for (const RunningCommand& command : session().running) {
    bits |= (command.transparent ? transparent : plain) | (command.byProgram ? expression : 0);
  }
  return OdResBuf(RTSHORT, bits);
}

OdResBuf commandNames() {
  OdString names;
  for (const RunningCommand& command : session().running) names += (names.empty() ? L"" : L"'") + command.name;
  return OdResBuf(RTSTR, names);
}

struct VariableConnections {
  VariableConnections() {
    computeVariable(L"CMDACTIVE", commandsActive);
    computeVariable(L"CMDNAMES", commandNames);
    computeVariable(
        L"LASTPOINT", [] { return OdResBuf(RT3DPOINT, session().lastPoint); },
        [](const OdResBuf& value) {
          session().lastPoint = value.point();
          return true;
        });
  }
} const connections;

}  // namespace

void variableWillChange(const wchar_t* name) {
  odedEditor()->notify([&](OdEditorReactor& r) { r.sysVarWillChange(name); });
}
void variableChanged(const wchar_t* name, bool ok) {
  odedEditor()->notify([&](OdEditorReactor& r) { r.sysVarChanged(name, ok); });
}
