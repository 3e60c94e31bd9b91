// Clips of images, also for commands that clip objects of any kind.
#pragma once
#include "core/result.h"
#include "database/id.h"

HostStatus clipPickedImage(OdDbObjectId image);  // asks what to do with its clip
