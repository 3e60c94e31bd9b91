// Drawings as pictures.
#pragma once
#include "core/text.h"

// All of the current space of the current drawing. An empty text, or why it can't be written.
OdString savePicture(const OdString& path);
OdString problemWithPictureName(const OdString& path);  // what can be told before
