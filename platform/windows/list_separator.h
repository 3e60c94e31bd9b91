// Separator lines in drop-down lists, to set off commands such as "Browse..." at the end.
#pragma once

class CComboBox;

void addSeparatorAbove(const CComboBox& list, int index);  // draws a separator above this entry
