// A data link asked for at the command line.
#pragma once
#include "core/resbuf.h"
#include "core/translation.h"
#include "datalink/link_record.h"

constexpr Text noDataLinks{
    56900, L"\nNo data links exist in the current drawing.\nTo create a data link, use the DATALINK command."};

// By its name; "?" lists them all. Asked until there is one.
HostStatus askDataLink(std::vector<DataLinkRecord>& records, DataLinkRecord*& chosen);
