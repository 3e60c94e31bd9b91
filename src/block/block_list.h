// Lists the blocks of the drawing on the command line, for the answer "?" to a prompt for a block name.
#pragma once
#include "core/text.h"

void listBlocks(const OdString& pattern);
