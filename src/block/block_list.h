// The blocks of the drawing, told at the command line: the answer "?" to a question for a block.
#pragma once
#include "core/text.h"

void listBlocks(const OdString& pattern);
