// For what is kept beside a drawing but has to go back and forth with it.
#pragma once
#include "database/object.h"

// Undo, redo and given up transactions call swap() in their turn.
void keepForUndo(OdDbDatabase& drawing, std::unique_ptr<LoggedChange> change);

// The drawing is the same whenever this is: undo and redo lead back to it.
uint64_t undoPlace(const OdDbDatabase& drawing);
bool isUndoable(const OdDbDatabase& drawing);  // what changes now
