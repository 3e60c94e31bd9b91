#include "core/missing_files.h"

#include <atomic>

static std::atomic<int> rounds = 1;

int searchRound() { return rounds; }
void beginSearchRound() { ++rounds; }
