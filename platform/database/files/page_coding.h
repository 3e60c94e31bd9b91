// Packing, checksums and error correction for the pages of .dwg files of version 2007.
#pragma once
#include <cstdint>
#include <string>

std::string packCodedPage(std::string_view page);
std::string unpackCodedPage(std::string_view packed, size_t size);  // shorter if it is damaged

uint32_t sumOfContents(std::string_view data);
uint64_t sumOfPage(std::string_view data);
uint64_t sumOfHead(std::string_view data);
uint64_t sumOfKey(std::string_view key);

// Fills up with the bytes that other programs use, too.
void fillPage(std::string& data, size_t size);

constexpr size_t blockSize = 255;
enum class PageCode { kSystem, kData };
size_t contentsOfBlock(PageCode code);  // the rest of a block are parities
std::string parities(std::string_view block, PageCode code);
// Returns whole blocks, of which each contains every n-th byte.
std::string coded(std::string data, PageCode code);
// The first bytes of `count` blocks, without correcting errors.
std::string decoded(std::string_view page, size_t count, size_t size, PageCode code);
