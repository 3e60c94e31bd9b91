// What the window shows before anybody has made palettes of his own: the everyday commands, by task.
#pragma once

class YbTcScheme;

void addEverydayPalettes(YbTcScheme& scheme);
