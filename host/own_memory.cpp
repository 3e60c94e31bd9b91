#include "own_memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <bit>
#include <cstring>

#include "core/memory_left.h"

namespace {

// Stands before each block; both together take a power of two. What was given back is used again.
struct alignas(16) Head {
  Head* next;
  int power;
};
Head* unused[64];
char *start = nullptr, *rest, *end;  // until there is a start the system's memory is used

void* take(size_t size) {
  if (size > size_t(end - rest)) return errno = ENOMEM, nullptr;
  const int power = std::bit_width(size + sizeof(Head) - 1);
  Head* head = unused[power];
  if (head) return unused[power] = head->next, head + 1;
  if (size_t(end - rest) >> power == 0) return errno = ENOMEM, nullptr;
  head = new (rest) Head{nullptr, power};
  rest += size_t(1) << power;
  return head + 1;
}

bool isTaken(void* block) { return block > start && block <= end; }

}  // namespace

void useMemoryOfItsOwn() {
  size_t size = size_t(1) << 40;
  void* all;
  while ((all = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0)) ==
         MAP_FAILED)
    if (!(size /= 2)) return;
  rest = static_cast<char*>(all), end = rest + size, start = rest;
  end = rest + std::min(size, size_t(memoryToSaveWork()));
}

#ifndef __SANITIZE_ADDRESS__  // which brings its own
extern "C" {
void *__libc_malloc(size_t), *__libc_calloc(size_t, size_t), *__libc_realloc(void*, size_t), __libc_free(void*);

void* malloc(size_t size) noexcept { return start ? take(size) : __libc_malloc(size); }

void* calloc(size_t count, size_t each) noexcept {
  size_t size;
  if (!start) return __libc_calloc(count, each);
  if (__builtin_mul_overflow(count, each, &size)) return errno = ENOMEM, nullptr;
  void* block = take(size);
  return block ? memset(block, 0, size) : nullptr;
}

void free(void* block) noexcept {
  if (!start) return __libc_free(block);
  if (!isTaken(block)) return;
  Head* head = static_cast<Head*>(block) - 1;
  head->next = std::exchange(unused[head->power], head);
}

void* realloc(void* block, size_t size) noexcept {
  if (!start) return __libc_realloc(block, size);
  void* moved = take(size);
  if (!moved || !block) return moved;
  const size_t before =
      isTaken(block) ? (size_t(1) << (static_cast<Head*>(block) - 1)->power) - sizeof(Head) : malloc_usable_size(block);
  memcpy(moved, block, std::min(size, before));
  free(block);
  return moved;
}
}
#endif
