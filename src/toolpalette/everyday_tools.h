// Default palettes for new users: frequently used commands, grouped by task.
#pragma once

class YbTcScheme;

void addEverydayPalettes(YbTcScheme& scheme);
