#include "core/guid.h"

#include <random>

OdString newGuid() {
  std::random_device random;
  uint32_t part[4];
  for (uint32_t& word : part) word = random();
  part[1] = (part[1] & 0xFFFF0FFF) | 0x4000;  // version and variant bits of a random GUID (version 4)
  part[2] = (part[2] & 0x3FFFFFFF) | 0x80000000;
  return formatText(L"{%08X-%04X-%04X-%04X-%04X%08X}", part[0], part[1] >> 16, part[1] & 0xFFFF, part[2] >> 16,
                    part[2] & 0xFFFF, part[3]);
}
