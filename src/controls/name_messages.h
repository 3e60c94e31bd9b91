// What dialogs say about names that can't be used; database/symbol_names.h tells which ones.
#pragma once
#include "core/text.h"

enum class NameKind { kBlock, kDimensionStyle, kMultileaderStyle, kView };
int showInvalidNameCharsMessage(NameKind kind);
int showEmptyNameMessage(const CString& title);

// Whether a name has only good letters and is not empty. Otherwise a message with this title says so.
bool checkNameCharacters(const OdString& name, const OdString& title);
