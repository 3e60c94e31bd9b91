// The Table Style dialog, for the commands that insert tables as well. Every change counts at once.
#pragma once
class CWnd;
void chooseTableStyle(CWnd* parent = nullptr);
