// Initial folder of file dialogs that have no remembered folder.
#pragma once
#include "core/text.h"

extern OdString (*initialFolder)(bool isForNew);  // empty result: the current folder
