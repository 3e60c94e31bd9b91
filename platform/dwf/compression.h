// Decompresses parts of old plot files.
#pragma once
#include <string>
#include <string_view>

// Both take the compressed data at the start of `bytes` and remove it. Return false if it is damaged or too large;
// `unpacked` then contains what could be read.
bool inflatePlot(std::string_view& bytes, std::string& unpacked);              // zlib with the format's dictionary
bool unpackPlot(std::string_view& bytes, int version, std::string& unpacked);  // the format's own coding
