#pragma once
#include <cstddef>
#include <functional>

// Calls `work` for the ranges 0 to each, each to 2 * each and so on up to `count`, in any order and on several threads.
// Returns when all is done.
void onThreads(size_t count, size_t each, const std::function<void(size_t begin, size_t end)>& work);
