#include "core/ended_by_esc.h"

static thread_local int count = 0;

ToItsEnd::ToItsEnd() { ++count; }
ToItsEnd::~ToItsEnd() { --count; }
bool ToItsEnd::isNeeded() { return count; }
