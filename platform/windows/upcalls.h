// Functions of services that windows need. They can't include its headers.
#pragma once
#include "core/text.h"

// Initial folder of file dialogs that have no remembered folder. Empty: the current folder.
OdString initialFolder(bool isForNew);
