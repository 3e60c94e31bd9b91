// Exports objects to a Windows metafile, as seen in the current view.
#pragma once
#include "core/text.h"

class OdDbEntity;

// The extension determines the format: .wmf or .emf. Returns false if the file can't be written.
bool kvdbWmfOut(std::wstring_view path, const std::vector<const OdDbEntity*>& entities);
