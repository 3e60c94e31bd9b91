#include "database/reactors.h"

OdEditor* odedEditor() {
  static auto* editor = new OdEditor;  // reactors may leave it until the very end
  return editor;
}
