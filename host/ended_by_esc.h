// Whether Esc ends work that doesn't look at the keyboard itself (core/ended_by_esc.h).
#pragma once

void letEscEndWork(bool may);
