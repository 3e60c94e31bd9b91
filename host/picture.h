// Saves drawings as images.
#pragma once
#include "core/text.h"

// Draws everything in the current space of the current drawing. Returns an error message, or an empty text.
OdString savePicture(const OdString& path);
OdString problemWithPictureName(const OdString& path);  // errors that can be detected before drawing
