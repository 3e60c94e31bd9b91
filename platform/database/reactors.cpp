#include "database/reactors.h"

OdEditor* odedEditor() {
  static auto* editor = new OdEditor;  // never destroyed, since reactors may be removed at program exit
  return editor;
}
