// What dialogs say about names that can't be used.
#pragma once
#include "core/text.h"

enum class NameKind { kBlock, kDimensionStyle, kMultileaderStyle, kView };
int showInvalidNameCharsMessage(NameKind kind);
int showEmptyNameMessage(const CString& title);
