// A crash may have spoilt the memory that the program takes from, or keep it locked for ever.
#pragma once

// From now on this process takes other memory, and gives none of the old back. It must have one thread only.
void useMemoryOfItsOwn();
