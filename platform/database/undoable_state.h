// Undo for data that is kept outside the drawing's objects, and restore points of the undo log.
#pragma once
#include "database/object.h"

// Adds an undo entry. Undo, redo and aborted transactions call its swap().
void addUndoEntry(OdDbDatabase& drawing, std::unique_ptr<LoggedChange> change);

// Identifies a state of the drawing: equal values mean equal contents, also after undo and redo.
uint64_t undoPosition(const OdDbDatabase& drawing);
// Hash of the present contents of all objects that have changed since that position and for which `counts` returns
// true. Equal changes have equal hashes, also in a forked process.
size_t hashOfChangesSince(const OdDbDatabase& drawing, uint64_t position, bool (*counts)(const OdDbObject*));
bool isUndoable(const OdDbDatabase& drawing);  // whether changes are being recorded

// markConsistent() marks a consistent state, when the program waits for user input. revertToConsistent() reverts to it,
// in a process that saves the user's work when the program hangs. An undo that was in progress is completed.
void markConsistent(OdDbDatabase& drawing);
void revertToConsistent(OdDbDatabase& drawing);
// Reverts an incomplete change in the running program, when memory is exhausted. Goes back no further than
// `from`, a value of undoPosition().
void revertIncomplete(OdDbDatabase& drawing, uint64_t from);

// Encloses changes that the user makes while a command waits for input, by a transparent command or in a palette. They
// are kept if the command reverts its own changes.
void beginUserChanges(OdDbDatabase& drawing);
void endUserChanges(OdDbDatabase& drawing);
