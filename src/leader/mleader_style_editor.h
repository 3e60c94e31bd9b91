// Dialog with three pages to edit a multileader style.
#pragma once
#include "annotation/multileader.h"

class CWnd;

// `style` isn't in the drawing. Returns false if cancelled.
bool editMLeaderStyle(CWnd* parent, OdDbMLeaderStyle& style, const OdString& title);
std::unique_ptr<OdDbMLeader> sampleMLeader(const OdDbMLeaderStyle& style);  // for previews
