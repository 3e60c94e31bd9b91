// Attaches PDF files, published plots and design files as underlays.
#pragma once
#include "core/text.h"

// Opens the dialog. Returns false if the file can't be read.
bool attachPdfUnderlay(const OdString& path);
bool attachDwfUnderlay(const OdString& path);
bool attachDgnUnderlay(const OdString& path);
