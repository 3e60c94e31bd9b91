// Table Style dialog, which is also used by commands that insert tables. Changes are applied immediately.
#pragma once
class CWnd;
void chooseTableStyle(CWnd* parent = nullptr);
