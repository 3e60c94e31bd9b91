// The windows of the program itself. They exist from their first use until the end.
#pragma once
#include "windows/cwnd.h"

CWnd* mainFrame();
CWnd* drawingView();
CWnd* commandLineWindow();
