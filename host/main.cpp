#include "core/text.h"

int main() {
  kvutPrintf(L"The console is not built yet.\n");
  return 1;
}
