// Files that take the place of others.
#pragma once
#include <functional>
#include <vector>

#include "core/text.h"

// What lies there may be the user's own: unless this program wrote it there itself, it stays beside the new file as
// "plan.dwg (1).bak", or under the next free number, and joins those that are kept. False: one couldn't be written.
bool writeKeeping(const OdString& place, std::vector<OdString>& kept, const std::function<bool()>& write);
void tellKept(const std::vector<OdString>& kept, const OdString& file);  // as they lie from there

// Those that are replaced without a question: files that the command line names, and pictures that scripts make. They
// are written through a link, which may be the user's own and lead to where others look for them. It may also have come
// with a delivery and lead to any file of his: what lies there is kept. The function gets the place.
OdString writeThroughLinks(const OdString& path, const std::function<OdString(const OdString& place)>& write);
