// Files that the user has chosen for a work, and that lie elsewhere by now.
#pragma once
#include "core/work.h"

// The same file in its new place may be used as it was. Nothing happens for one that he hasn't chosen himself.
void letUseMoved(const Work& work, const OdString& before, const OdString& now);
