/*
 * Builds and reads a container of named sections cut into pages. Writing appends the pages behind
 * a reserved header, then the section map, then the page map, and fills in the header last, since
 * it holds positions known only then. A page's index in pages_ plus one is its number, which links
 * the two maps. Reading goes backwards from the header to the page map, the section map and the
 * section's pages, which it joins. Three sections can also be found by their page headers if the
 * maps don't name them. Both directions must agree on masks and field positions.
 */
#include "database/files/dwg_sections.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <map>

#include "core/on_threads.h"
#include "database/files/bit_output.h"
#include "database/files/drawing_writer.h"
#include "database/files/page_compression.h"

namespace {

constexpr size_t headSize = 0x100, alignment = 0x20, packedPage = 0x7400;
constexpr size_t secretAt = 0x80, secretSize = 0x6C;  // the encrypted section of the header
enum PageKind : uint32_t { kData = 0x4163043B, kSectionMap = 0x4163003B, kPageMap = 0x41630E3B };

uint32_t checksum(std::string_view data, uint32_t seed) {
  return uint32_t(adler32_z(seed, reinterpret_cast<const Bytef*>(data.data()), data.size()));
}

// Pseudo-random bytes that encrypt the header and fill gaps between pages.
const std::array<uint8_t, headSize>& veil() {
  static const auto veil = [] {
    std::array<uint8_t, headSize> bytes;
    uint32_t seed = 1;
    for (uint8_t& byte : bytes) {
      // Unsigned arithmetic wraps at 32 bits, which the sequence relies on. The first step gives
      // 0x343FD + 0x269EC3 = 0x29E2C0, so the first byte is 0x29.
      seed = seed * 0x343FD + 0x269EC3;
      byte = uint8_t(seed >> 16);
    }
    return bytes;
  }();
  return veil;
}

class SectionWriter {
 public:
  std::string write(const std::vector<DwgSection>& sections, OdDb::DwgVersion version, int codePage) {
    file_.assign(headSize, '\0');
    // Numbers count down: of three sections the first gets 3 and the last 1, as 0 belongs to the
    // empty one. sectionMap repeats the same numbers.
    for (size_t i = 0; i < sections.size(); ++i) writeSection(sections[i], sections.size() - i);
    // The section map lists the pages of the sections, the page map also that of the section map,
    // and finish expects the page map to be the last page, so this order is fixed.
    sectionMap(sections);
    pageMap();
    finish(sections, version, codePage);
    return std::move(file_);
  }

 private:
  struct Page {
    // at: position in the file; offset: position of its data within the section.
    size_t at = 0, size = 0, dataSize = 0, offset = 0;
  };

  void close(Page& page) {
    // Up to 31 bytes fill the page up, e.g. from 0x130 to 0x140. The gap counts as part of the
    // page, because sectionOf finds positions by adding up page sizes.
    for (size_t i = 0; file_.size() % alignment; ++i) file_ += char(veil()[i]);
    page.size = file_.size() - page.at;
    pages_.push_back(page);
  }

  void writeSection(const DwgSection& section, size_t number) {
    const size_t pageSize = section.plainPage ? section.plainPage : packedPage;
    first_.push_back(pages_.size());
    std::vector<std::string> contents((section.data.size() + pageSize - 1) / pageSize);
    // Positions depend on the compressed sizes, so compression comes first and in parallel, each
    // step touching its own element. The pages are appended in order afterwards.
    onThreads(contents.size(), pagesAtOnce, [&](size_t i, size_t end) {
      for (; i < end; ++i) {
        contents[i] = section.data.substr(i * pageSize, pageSize);
        // Fills the last page with zeros. The section map states the real size, by which sectionOf
        // cuts them off.
        contents[i].resize(pageSize);
        if (!section.plainPage) contents[i] = compressPage(contents[i]);
      }
    });
    for (size_t offset = 0; const std::string& data : contents) {
      Page page{file_.size(), 0, data.size(), std::exchange(offset, offset + pageSize)};
      const uint32_t dataSum = checksum(data, 0);
      constexpr size_t pageHead = 0x20;
      const size_t wholeSize = (pageHead + data.size() + alignment - 1) / alignment * alignment;
      const auto head = [&](uint32_t sum) {
        std::string head;
        for (uint64_t value : {uint64_t(kData), uint64_t(number), uint64_t(data.size()), uint64_t(wholeSize),
                               uint64_t(page.offset), uint64_t(0), uint64_t(sum), uint64_t(dataSum)}) {
          appendInt32(head, value);
        }
        return head;
      };
      // The sum covers the data first, then the header with 0 in the sum's own place.
      std::string veiled = head(checksum(head(0), dataSum));
      const uint32_t mask = 0x4164536B ^ uint32_t(page.at);
      // Each byte of a 32-bit field meets the matching byte of the mask. The mask depends on the
      // position, e.g. 0x4164526B at 0x100, so a page can't be moved without masking its header
      // anew.
      for (size_t i = 0; i < veiled.size(); ++i) veiled[i] = char(veiled[i] ^ mask >> i % 4 * 8);
      file_ += veiled;
      file_ += data;
      close(page);
    }
  }

  void mapPage(PageKind kind, const std::string& data, size_t wholeSize = 0) {
    const std::string packed = compressPage(data);
    const auto head = [&](uint32_t sum) {
      std::string head;
      constexpr int isPacked = 2;
      for (uint64_t value :
           {uint64_t(kind), uint64_t(data.size()), uint64_t(packed.size()), uint64_t(isPacked), uint64_t(sum)}) {
        appendInt32(head, value);
      }
      return head;
    };
    Page page{file_.size()};
    // Unlike in writeSection, the sum starts with the header and goes on over the packed data.
    file_ += head(checksum(packed, checksum(head(0), 0))) + packed;
    // A given size must hold the header and the packed data, as resize would cut off the rest, and
    // be a multiple of alignment, so that close adds nothing.
    if (wholeSize) file_.resize(page.at + wholeSize);
    close(page);
  }

  void sectionMap(const std::vector<DwgSection>& sections) {
    std::string map;
    const size_t count = sections.size() + 1;  // the first section is empty
    const auto section = [&](std::string_view name, size_t size, size_t pages, size_t pageSize, bool isPacked,
                             size_t id) {
      appendInt64(map, size);
      appendInt32(map, pages);
      appendInt32(map, pageSize);
      appendInt32(map, 1);
      appendInt32(map, isPacked ? 2 : 1);
      appendInt32(map, id);
      appendInt32(map, 0);
      constexpr size_t longestName = 64;
      std::string padded(name);
      // Names must be shorter than 64 bytes, since sectionOf reads them up to the first zero.
      padded.resize(longestName);
      map += padded;
    };
    for (size_t value : {count, size_t(2), packedPage, size_t(0), count}) appendInt32(map, value);
    section("", 0, 0, packedPage, true, 0);
    // An end mark, so that the last section's page count is also a difference: three pages and
    // then one give 0, 3, 4. It must precede mapPage, which adds a page.
    first_.push_back(pages_.size());
    for (size_t i = 0; i < sections.size(); ++i) {
      const size_t pageSize = sections[i].plainPage ? sections[i].plainPage : packedPage;
      section(sections[i].name, sections[i].data.size(), first_[i + 1] - first_[i], pageSize, !sections[i].plainPage,
              sections.size() - i);
      for (size_t page = first_[i]; page < first_[i + 1]; ++page) {
        appendInt32(map, page + 1);
        appendInt32(map, pages_[page].dataSize);
        appendInt64(map, pages_[page].offset);
      }
    }
    mapPage(kSectionMap, map);
  }

  // Contains an entry for itself, so its size is determined first.
  void pageMap() {
    constexpr size_t entry = 8, head = 20, packing = 64;
    // The page's size stands in its own map, so it can't wait for compression. An estimate with
    // some reserve is used: 11 entries give 88 + 11 + 20 + 64 = 183, rounded up to 192.
    const size_t count = pages_.size() + 1, most = entry * count + count + head + packing;
    const size_t size = (most + alignment - 1) / alignment * alignment;
    std::string map;
    for (size_t i = 0; i < count; ++i) {
      appendInt32(map, i + 1);
      appendInt32(map, i < pages_.size() ? pages_[i].size : size);
    }
    mapPage(kPageMap, map, size);
  }

  void finish(const std::vector<DwgSection>& sections, OdDb::DwgVersion version, int codePage) {
    const Page& pageMap = pages_.back();
    const size_t count = pages_.size(), end = file_.size();
    // The explicit length keeps the final zero. The fields add up to secretSize, and sectionOf
    // finds the place of the page map at 0x54 and the number of the section map at 0x5C.
    std::string secret("AcFssFcAJMB\0", 12);
    for (uint32_t value : {0, 0x6C, 4, 0, 0, 0, 1}) appendInt32(secret, value);
    appendInt32(secret, count);
    appendInt64(secret, pageMap.at + pageMap.size - headSize);
    appendInt64(secret, end);
    appendInt32(secret, 0);
    appendInt32(secret, count);
    for (uint32_t value : {0x20, 0x80, 0x40}) appendInt32(secret, value);
    appendInt32(secret, count);
    appendInt64(secret, pageMap.at - headSize);
    appendInt32(secret, count - 1);
    appendInt32(secret, count);
    appendInt32(secret, 0);
    // The sum is taken with four zero bytes in its own place, as secretOf does when it checks.
    std::string whole = secret;
    appendInt32(whole, 0);
    appendInt32(secret, uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(whole.data()), whole.size())));
    for (size_t i = 0; i < secret.size(); ++i) secret[i] = char(secret[i] ^ veil()[i]);
    secret.append(reinterpret_cast<const char*>(veil().data()) + secretAt + secretSize,
                  headSize - secretAt - secretSize);

    const auto placeOf = [&](std::string_view name) {
      const auto section = std::ranges::find(sections, name, &DwgSection::name);
      constexpr size_t pageHead = 0x20;
      return section == sections.end() ? 0 : pages_[first_[size_t(section - sections.begin())]].at + pageHead;
    };
    // Both halves have 0x80 bytes, so replacing the reserved header moves no page.
    const std::string head = startOfFile(version, codePage, placeOf) + secret;
    file_.replace(0, headSize, head);
    file_ += secret;  // a copy, for recovering files with a damaged beginning
  }

  std::string file_;
  std::vector<Page> pages_;
  std::vector<size_t> first_;  // index of each section's first page
};

}  // namespace

std::string startOfFile(OdDb::DwgVersion version, int codePage, const PlaceOfSection& placeOf) {
  // From 4 on, sizes have 64 bits in versions 2010 and 2013.
  const char maintenance = version == OdDb::k2010 || version == OdDb::k2013 ? 6 : 0;
  std::string head = markOfVersion(version);
  head.resize(11);
  head += maintenance;
  head += '\3';
  appendInt32(head, placeOf("AcDb:Preview"));
  head += char(version);
  head += maintenance;
  head += char(codePage);
  head += char(codePage >> 8);
  head.append(3, '\0');
  appendInt32(head, 0);
  appendInt32(head, 0);
  appendInt32(head, placeOf("AcDb:SummaryInfo"));
  appendInt32(head, placeOf(sectionOfMacros));
  appendInt32(head, secretAt);
  appendInt32(head, placeOf("AcDb:AppInfo"));
  head.resize(secretAt);
  return head;
}

std::string fileOfSections(const std::vector<DwgSection>& sections, OdDb::DwgVersion version, int codePage) {
  return SectionWriter().write(sections, version, codePage);
}

namespace {

uint64_t numberAt(std::string_view data, size_t at, int size) {
  uint64_t value = 0;
  // Lowest byte first: 34 12 gives 0x1234. Bytes beyond the end count as zero, so a file that is
  // cut off still gives a number.
  for (int i = 0; i < size && at + size_t(i) < data.size(); ++i) value |= uint64_t(uint8_t(data[at + i])) << 8 * i;
  return value;
}

std::string_view from(std::string_view data, size_t at) { return data.substr(std::min(at, data.size())); }

std::string unpackedMap(std::string_view file, size_t at) {
  constexpr size_t head = 20;
  return decompressPage(from(file, at + head).substr(0, numberAt(file, at + 8, 4)), numberAt(file, at + 4, 4));
}

}  // namespace

// The encrypted section of the header, or its copy at the end of the file if it is damaged.
static std::string secretOf(std::string_view file) {
  const auto decoded = [](std::string secret) {
    for (size_t i = 0; i < secret.size(); ++i) secret[i] = char(secret[i] ^ veil()[i]);
    return secret;
  };
  const std::string first = decoded(std::string(from(file, secretAt).substr(0, secretSize)));
  // Encoding and decoding are the same XOR, so decoded gives the mark as it stands in the file.
  // rfind takes the last one, which is the copy.
  for (const size_t at : {secretAt, file.rfind(decoded("AcFssFcAJMB"))}) {
    const std::string secret = decoded(std::string(from(file, at).substr(0, secretSize)));
    constexpr size_t sumAt = secretSize - 4;
    std::string summed = secret.substr(0, sumAt);
    summed.resize(secretSize);
    const uLong sum = crc32_z(0, reinterpret_cast<const Bytef*>(summed.data()), summed.size());
    if (sum == numberAt(secret, sumAt, 4)) return secret;
  }
  return first;
}

// Finds a section without the maps. Pages are recognised by their headers, sections by the beginning of their data.
static RawBytes searchedSection(std::string_view file, std::string_view name) {
  constexpr std::pair<std::string_view, std::string_view> beginnings[] = {
      {"AcDb:AcDbObjects", {"\xCA\x0D\0\0", 4}},
      {"AcDb:Header", "\xCF\x7B\x1F\x23\xFD\xDE\x38\xA9"},
      {"AcDb:Classes", "\x8D\xA1\xC4\xB8\xC4\xA9\xF8\xC5"}};
  const auto beginning = std::ranges::find(beginnings, name, &std::pair<std::string_view, std::string_view>::first);
  if (beginning == std::end(beginnings)) return {};
  constexpr size_t pageHead = 32;
  std::map<size_t, std::map<size_t, std::string_view>> sections;  // the pages of each by their places in it
  for (size_t at = headSize; at + pageHead <= file.size(); at += alignment) {
    const auto value = [&](size_t i) { return size_t(numberAt(file, at + 4 * i, 4) ^ 0x4164536B ^ uint32_t(at)); };
    if (value(0) == kData) sections[value(1)].emplace(value(4), from(file, at + pageHead).substr(0, value(2)));
  }
  for (const auto& [number, pages] : sections) {
    // Without its page at 0 a section can't be recognised.
    if (pages.begin()->first || !decompressPage(pages.begin()->second, packedPage).starts_with(beginning->second))
      continue;
    std::string section;
    for (const auto& [place, data] : pages) {
      if (place > largestSection(file)) break;
      // A missing page becomes zeros, so that later data keep their places: pages at 0 and 0xE800
      // leave a gap of 0x7400.
      section.resize(place);
      section += decompressPage(data, packedPage);
    }
    RawBytes all(section.size());
    section.copy(all.data(), all.size());
    return all;
  }
  return {};
}

RawBytes sectionOf(std::string_view file, std::string_view name, SectionFacts* facts) {
  const std::string secret = secretOf(file);
  std::map<uint64_t, size_t> places;  // of the pages
  const std::string pages = unpackedMap(file, headSize + numberAt(secret, 0x54, 8));
  // The page map holds only numbers and sizes, so positions are added up in file order: sizes
  // 0x200 and 0x160 put pages at 0x100 and 0x300 and the next one at 0x460.
  size_t place = headSize;
  constexpr size_t gapSize = 16;  // size of the additional data for free space
  for (size_t at = 0; at + 8 <= pages.size(); at += 8) {
    const size_t number = numberAt(pages, at, 4);
    places[number] = place;
    place += numberAt(pages, at + 4, 4);
    // Numbers that are negative as 32-bit integers mark free space, whose entries take 24 bytes
    // instead of 8.
    if (number > INT32_MAX) at += gapSize;
  }
  const std::string sections = unpackedMap(file, places[numberAt(secret, 0x5C, 4)]);
  constexpr size_t mapHead = 20, sectionHead = 96, nameAt = 32, entry = 16, pageHead = 32;
  for (size_t at = mapHead; at + sectionHead <= sections.size();) {
    const size_t count = numberAt(sections, at + 8, 4);
    if (name != sections.c_str() + at + nameAt) {
      at += sectionHead + count * entry;
      continue;
    }
    const size_t size = std::min(numberAt(sections, at, 8), largestSection(file)),
                 pageSize = numberAt(sections, at + 12, 4);
    const bool isPacked = numberAt(sections, at + 20, 4) == 2;
    at += sectionHead;
    struct Page {
      std::string_view data;
      uint64_t sum;
    };
    std::vector<Page> pages;
    for (size_t i = 0; i < count && at < sections.size(); ++i, at += entry) {
      constexpr size_t sizeAt = 8, sumAt = 0x1C;
      const size_t page = places[numberAt(sections, at, 4)];
      const uint32_t mask = 0x4164536B ^ uint32_t(page);
      pages.push_back({from(file, page + pageHead).substr(0, numberAt(file, page + sizeAt, 4) ^ mask),
                       numberAt(file, page + sumAt, 4) ^ mask});
    }
    std::atomic<int> damaged = 0;
    std::vector<size_t> borders(pages.size() + 1);
    // Pages lie one after another, the last one cut to the stated size: 0x8000 bytes in pages of
    // 0x7400 give 0, 0x7400, 0x8000.
    for (size_t i = 0; i < borders.size(); ++i) borders[i] = std::min(i * pageSize, size);
    RawBytes all = joinPages(borders, [&](size_t i, char* out, size_t room) {
      // A page with a wrong sum is counted but still used.
      damaged += checksum(pages[i].data, 0) != pages[i].sum;
      return isPacked ? decompressPage(pages[i].data, out, room) : pages[i].data.copy(out, room);
    });
    if (facts) *facts = {facts->pages + int(pages.size()), facts->damagedPages + damaged, isPacked ? 0 : pageSize, 0};
    return all;
  }
  return searchedSection(file, name);
}
