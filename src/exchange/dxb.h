#pragma once
#include <string>

// The objects of a DXB file come into the current space. False: the bytes are no such file.
bool readDxb(std::string bytes);
