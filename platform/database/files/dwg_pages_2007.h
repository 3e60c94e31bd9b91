// Compression, checksums and error correction (Reed-Solomon) for the pages of .dwg files of version 2007.
#pragma once
#include <cstdint>
#include <string>

std::string compressPage2007(std::string_view page);
std::string decompressPage2007(std::string_view packed, size_t size);  // shorter if it is damaged

uint32_t sumOfContents(std::string_view data);
uint64_t sumOfPage(std::string_view data);
uint64_t sumOfHead(std::string_view data);
uint64_t sumOfKey(std::string_view key);

// Pads with the bytes that other programs use, too.
void fillPage(std::string& data, size_t size);

constexpr size_t blockSize = 255;
enum class PageKind2007 { kSystem, kData };
size_t dataBytesPerBlock(PageKind2007 kind);  // the rest of a block are parities
std::string parities(std::string_view block, PageKind2007 kind);
// Adds the parities. The resulting blocks are interleaved: of n blocks, each contains every n-th byte.
std::string withParities(std::string data, PageKind2007 kind);
// The first bytes of the data in `count` blocks. Doesn't correct errors.
std::string withoutParities(std::string_view page, size_t count, size_t size, PageKind2007 kind);
