// Where the links in a path lead to: what was read through one goes back there, since to write a file replaces a link.
#pragma once
#include "core/text.h"

OdString realPath(const OdString& path);
