// The Edit Attribute dialog of the Block Attribute Manager.
#pragma once
#include "attribute/edited_definitions.h"

class CWnd;

enum class DefinitionTab { kLast = -1, kAttribute, kText, kProperties };
// Returns true if the user accepted changes, and stores them in `edited`. With `mayPreview`, the references show
// changes while the dialog is open.
bool editDefinition(CWnd* parent, const OdString& blockName, OdDbObjectId block, EditedDefinition& edited,
                    DefinitionTab tab, bool mayPreview);
