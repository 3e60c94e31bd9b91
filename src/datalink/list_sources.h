// The drawings that a table was extracted from. The table notes what they held then: another version is told, whenever
// it was saved and by whose clock.
#pragma once
#include <map>
#include <optional>
#include <set>

#include "core/file_version.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbTable;

using ListSources = std::map<OdString, SeenFile>;  // by their paths
// The list is the file of the extraction, which leads to them. Where the drawing of the table is one of them with what
// it shows, its references count, whichever these are by then: as they look, unless the table tells when files were
// saved, by whom and the like.
void noteListSources(OdDbTable& table, const OdString& list, ListSources sources, bool withReferences, bool tellsFiles);
// Their names. Nothing: the table was extracted by an earlier build, which noted nothing.
std::optional<std::set<OdString>> changedListSources(const OdDbTable& table, const OdString& list);
// Those of which the table shows anything, beside its own drawing. Nothing: an earlier build didn't note which.
std::optional<std::set<OdString>> listedDrawings(const OdDbTable& table, const OdString& list);
bool removePathsOfListSources(OdDbDatabase& drawing);  // their mere names stay. False: there were none
