// Attaches drawings with the dialog, for XATTACH and for other commands that open files to attach.
#pragma once
#include "core/text.h"

// RTNORM if the dialog was accepted, RTCAN if it was cancelled, RTERROR for a file that isn't a drawing.
HostStatus attachDwgReferenceFile(const OdString& path);
