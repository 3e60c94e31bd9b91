// The Edit Attribute dialog of the Block Attribute Manager.
#pragma once
#include "attribute/edited_definitions.h"

class CWnd;

enum class DefinitionTab { kLast = -1, kAttribute, kText, kProperties };
// True when the user accepted changes; they are in `edited` then. The references show them meanwhile, if they may.
bool editDefinition(CWnd* parent, const OdString& blockName, OdDbObjectId block, EditedDefinition& edited,
                    DefinitionTab tab, bool mayPreview);
