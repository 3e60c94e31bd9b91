// Error messages for invalid names. The rules are in database/symbol_names.h.
#pragma once
#include "core/text.h"

enum class NameKind { kBlock, kDimensionStyle, kMultileaderStyle, kView };
int showInvalidNameCharsMessage(NameKind kind);
int showEmptyNameMessage(const CString& title);

// Returns true if the name isn't empty and has only valid characters; otherwise shows a message with this title.
bool checkNameCharacters(const OdString& name, const OdString& title);
