// Asks for a data link at the command line.
#pragma once
#include "core/resbuf.h"
#include "core/translation.h"
#include "datalink/link_record.h"

constexpr Text noDataLinks{
    56900, L"\nNo data links exist in the current drawing.\nTo create a data link, use the DATALINK command."};

// Repeats until a name is known; "?" lists all.
HostStatus askDataLink(std::vector<DataLinkRecord>& records, DataLinkRecord*& chosen);
