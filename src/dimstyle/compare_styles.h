// Shows how two dimension styles differ, or all that one says.
#pragma once
#include "dimstyle/listed_styles.h"

class CWnd;

void compareDimStyles(CWnd* parent, const std::vector<ListedStyle>& styles, const ListedStyle& first);
