// A file that a reference shows may be written anew, by another program or from another drawing: then other objects
// have the handles that dimensions know.
#pragma once
#include "database/block_record.h"

enum class HeldDrawing : uint8_t {
  kSame,      // as when the reference was loaded before, whatever has changed there
  kRepeated,  // all was written anew, but in the same order: what isn't where it was has changed
  kUnknown,   // it is loaded for the first time
  kOther      // objects are found by their places only
};

// Compares the file with what the reference has noted of it, and notes what it holds now. All in it may have
// become larger by a factor.
HeldDrawing noteHeldDrawing(OdDbBlockTableRecord& reference, OdDbDatabase& file, double enlargement);
