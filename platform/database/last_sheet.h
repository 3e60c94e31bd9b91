#pragma once
#include "database/id.h"

class OdDbDatabase;

// The sheet that comes when the Model tab is left: its block is "*Paper_Space".
OdResult setLastSheet(OdDbDatabase& drawing, OdDbObjectId layout);

// The user goes to a tab. Whoever manages the sheets sets this: a new one gets its first viewport then.
extern OdResult (*showLayout)(OdDbObjectId layout);
