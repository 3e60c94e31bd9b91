// The main windows of the program. They are created on first use and exist until the program exits.
#pragma once
#include "windows/cwnd.h"

CWnd* mainFrame();
CWnd* drawingView();
CWnd* commandLineWindow();
