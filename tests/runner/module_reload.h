// The command module loaded and unloaded many times: each time it leaves the process with all that it registered.
#pragma once

// False after printing what stayed behind.
bool moduleLeavesNothingBehind();
