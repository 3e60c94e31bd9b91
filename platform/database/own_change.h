// For what is kept beside a drawing but has to go back and forth with it.
#pragma once
#include "database/object.h"

// Undo, redo and given up transactions call swap() in their turn.
void keepForUndo(OdDbDatabase& drawing, std::unique_ptr<LoggedChange> change);

// The drawing is the same whenever this is: undo and redo lead back to it.
uint64_t undoPlace(const OdDbDatabase& drawing);
bool isUndoable(const OdDbDatabase& drawing);  // what changes now

// The program waits for its user: what he sees is whole. Back to there it goes in a process that is to save the work of
// one that is stuck in the middle of something; what was being undone is undone to its end.
void noteWhole(OdDbDatabase& drawing);
void backToWhole(OdDbDatabase& drawing);
// In the program itself, where memory ran out: half of a change is neither what there was nor what was wanted. Not
// further than to an undoPlace.
void takeBackUnfinished(OdDbDatabase& drawing, uint64_t from);

// What happens in between is the user's doing while a command waits for him: another command inside its prompt, a
// change in a palette. It stays when the command takes back its own.
void beginMeanwhile(OdDbDatabase& drawing);
void endMeanwhile(OdDbDatabase& drawing);
