// Turns status codes and exceptions into messages for the user.
#pragma once
#include "core/result.h"
#include "core/text.h"

OdString reasonOfFailure();          // message for the exception that is being handled
OdString reasonOf(OdResult result);  // message for users: "an object lies on a locked layer"
