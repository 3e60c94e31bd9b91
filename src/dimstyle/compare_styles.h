// Dialog that shows the differences between two dimension styles, or all values of one.
#pragma once
#include "dimstyle/listed_styles.h"

class CWnd;

void compareDimStyles(CWnd* parent, const std::vector<ListedStyle>& styles, const ListedStyle& first);
