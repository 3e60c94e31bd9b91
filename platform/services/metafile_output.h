// Objects as a Windows metafile, seen as in the current view.
#pragma once
#include "core/text.h"

class OdDbEntity;

// The extension tells the form: .wmf or .emf. False when the file can't be written.
bool kvdbWmfOut(std::wstring_view path, const std::vector<const OdDbEntity*>& entities);
