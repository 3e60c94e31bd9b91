// Edits a multileader style on three pages.
#pragma once
#include "annotation/multileader.h"

class CWnd;

// The style is a free copy. False: cancelled.
bool editMLeaderStyle(CWnd* parent, OdDbMLeaderStyle& style, const OdString& title);
std::unique_ptr<OdDbMLeader> sampleMLeader(const OdDbMLeaderStyle& style);  // for previews
