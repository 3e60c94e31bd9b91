// How many blocks may lie in one another. Files are read level by level: of more than these the middle would be gone
// the next day, and that may be the user's own.
#pragma once

class OdDbDatabase;

constexpr int mostLevels = 128;
bool isTooDeep(const OdDbDatabase& drawing);
bool becameTooDeep(const OdDbDatabase& drawing, bool wasTooDeep);  // by what has come in, which is told
