/*
 * Finds a drawing's file record and sets its stamp and resolved path together.
 */
#include "database/known_file.h"

#include "core/real_path.h"
#include "database/database.h"
#include "database/drawing_state.h"

KnownFile& knownFile(const OdDbDatabase& drawing) { return drawing.state().file; }

void KnownFile::note(const OdString& path) {
  stamp = FileStamp(path);
  target = realPath(path);
}
