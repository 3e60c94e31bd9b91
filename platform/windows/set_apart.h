// Commands at the end of a drop-down list, such as "Browse...", stand below a line.
#pragma once

class CComboBox;

void setApart(const CComboBox& list, int index);  // from the entries before it
