// Attaching drawings through the dialog, for XATTACH and for the other commands that open files to attach.
#pragma once
#include "core/text.h"

// RTNORM when the dialog was accepted, RTCAN when it was cancelled, RTERROR for a file that is no drawing.
HostStatus attachDwgReferenceFile(const OdString& path);
