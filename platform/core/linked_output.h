// Files that are replaced without a question: those that the command line names, and pictures that scripts make.
#pragma once
#include <functional>

#include "core/text.h"

// They are written through a link, which may be the user's own and lead to where others look for them. It may also have
// come with a delivery and lead to any file of his: what lies there stays beside the new one, unless it is what was
// written there last. The answer is that of the function, which gets the place.
OdString writeThroughLinks(const OdString& path, const std::function<OdString(const OdString& place)>& write);

// What lies there also as "plan.dwg (1).bak" beside it, or under the next free number. Empty: it could not be copied.
OdString keptBeside(const OdString& place);
