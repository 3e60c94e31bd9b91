/*
 * Builds and reads the container of version 2007, where pages have no headers and carry parities.
 * The writer reserves room for the head and two copies of the page map, appends the pages of the
 * sections and two copies of the section map, and then fills the reserved room, because maps and
 * head describe what came before. A page's number is its index in sizes_ plus 3. Reading takes the
 * head, then the page map, then the section map, which names each section's pages. Writer and
 * reader must agree on the order of numbers in them.
 */
#include "database/files/dwg_sections_2007.h"

#include <algorithm>
#include <bit>
#include <map>

#include "core/on_threads.h"
#include "database/files/bit_output.h"
#include "database/files/dwg_pages_2007.h"
#include "database/files/page_compression.h"

namespace {

constexpr size_t headAt = 0x80, headSize = 0x400, pagesAt = headAt + headSize, alignment = 0x20;
constexpr size_t usualPage = 0xF800;

size_t roundUp(size_t size, size_t step) { return (size + step - 1) / step * step; }

void int64s(std::string& out, std::initializer_list<uint64_t> values) {
  for (uint64_t value : values) appendInt64(out, value);
}

enum PagesOfSection { kPlain = 1, kCompressed = 4 };

struct KnownSection {
  std::string_view name;
  uint32_t hash;
  size_t page = usualPage;
};
constexpr KnownSection known[] = {
    {"AcDb:FileDepList", 0x6C4205CA},  {"AcDb:AppInfo", 0x3FA0043E},          {"AcDb:Preview", 0x40AA0473},
    {"AcDb:SummaryInfo", 0x717A060F},  {"AcDb:RevHistory", 0x60A205B3, 4096}, {"AcDb:AcDbObjects", 0x674C05A9},
    {"AcDb:ObjFreeSpace", 0x77E2061F}, {"AcDb:Template", 0x4A1404CE, 1024},   {"AcDb:Handles", 0x3F6E0450},
    {"AcDb:Classes", 0x3F54045F},      {"AcDb:AuxHeader", 0x54F0050A, 2048},  {"AcDb:Header", 0x32B803D9, 2048}};

KnownSection knownSection(const DwgSection& section) {
  const auto at = std::ranges::find(known, section.name, &KnownSection::name);
  return at == std::end(known) ? KnownSection{section.name, section.hash} : *at;
}
size_t pageSizeOf(const DwgSection& section) {
  return section.plainPage ? section.plainPage : knownSection(section).page;
}

std::string filledUp(std::string data) {  // to a multiple of 8 bytes
  data.resize(roundUp(data.size(), 8));
  return data;
}

std::string packed(const std::string& data) {
  std::string packed = compressPage2007(data);
  // Data that don't shrink stay as they are, so the stored size is below the plain size exactly
  // when the content is compressed.
  return packed.size() < data.size() ? packed : data;
}

// A map of pages or sections. Each is stored in two pages, which repeat the contents as often as they fit.
struct Map {
  size_t size = 0, packedSize = 0, repeats = 0;
  uint64_t sum = 0, packedSum = 0;
  std::string page;
};

size_t sizeOfMapPage(size_t size) {
  constexpr size_t contents = 239;
  // The page has room for twice the plain data: 1000 bytes become 2000 and need nine blocks. It
  // depends on the size alone, so it can be settled before the contents exist.
  return std::max(headSize, roundUp((2 * roundUp(size, 8) + contents - 1) / contents * blockSize, alignment));
}

// data mustn't be empty, because the number of repeats is a division by its size. Both callers
// have at least one entry: the empty last section, or the page maps themselves.
Map mapOf(const std::string& data, size_t pageSize) {
  const std::string content = packed(data), whole = filledUp(content);
  Map map{data.size(),
          content.size(),
          pageSize / blockSize * dataBytesPerBlock(PageKind2007::kSystem) / whole.size(),
          sumOfPage(data),
          sumOfPage(content),
          {}};
  std::string all;
  for (size_t i = 0; i < map.repeats; ++i) all += whole;
  map.page = withParities(all, PageKind2007::kSystem);
  fillPage(map.page, pageSize);
  return map;
}

size_t pageCount(const std::vector<DwgSection>& sections) {
  constexpr size_t maps = 4;
  size_t count = maps + 1;  // the first section has one page
  // The first section counts as one page whatever its size, so its place doesn't depend on its own
  // data. It has to fit into that page.
  for (size_t i = 1; i < sections.size(); ++i)
    count += (sections[i].data.size() + pageSizeOf(sections[i]) - 1) / pageSizeOf(sections[i]);
  return count;
}

size_t sizeOfPageMap(size_t pages) {
  constexpr size_t entry = 16, spare = 5;
  return sizeOfMapPage(entry * (pages + spare));
}

class SectionWriter2007 {
 public:
  std::string write(const std::vector<DwgSection>& sections, int codePage) {
    // The page maps lie before the sections, so their size has to be fixed before any other page
    // gets its place.
    const size_t pageMapSize = sizeOfPageMap(pageCount(sections));
    file_.resize(pagesAt + 2 * pageMapSize);
    std::string entries;
    for (const DwgSection& section : sections) writeSection(section, entries);
    int64s(entries, {0, usualPage, 0, 0, 0, 0, kCompressed, 0});  // the last section is empty
    const Map sectionMap = mapOf(entries, sizeOfMapPage(entries.size()));
    for (int i = 0; i < 2; ++i) addPage(sectionMap.page);

    const size_t count = sizes_.size() + 2;
    std::string pages;
    // The page maps come first, as in the file, because sectionOf2007 adds up sizes in this order.
    // Their numbers still follow the others: with seven other pages, these have 3 to 9 and the
    // maps 10 and 11.
    for (size_t i = 0; i < 2; ++i) int64s(pages, {pageMapSize, firstPage + sizes_.size() + i});
    for (size_t i = 0; i < sizes_.size(); ++i) int64s(pages, {sizes_[i], firstPage + i});
    const Map pageMap = mapOf(pages, pageMapSize);
    for (size_t i = 0; i < 2; ++i) file_.replace(pagesAt + i * pageMapSize, pageMapSize, pageMap.page);

    // headOf uses the size of file_ before the copy of the head is appended, so it has to be
    // called here.
    const std::string head = headOf(pageMap, sectionMap, sections.size() + 1, count);
    file_.replace(headAt, headSize, head);
    file_.replace(0, headAt, startOfFile(OdDb::k2007, codePage, [&](std::string_view name) {
                    const auto section = std::ranges::find(sections, name, &DwgSection::name);
                    // Pages have no header, so the data begin where the page does.
                    return section == sections.end() ? 0 : places_[size_t(section - sections.begin())];
                  }));
    return std::move(file_ += head);
  }

 private:
  static constexpr size_t firstPage = 3;  // smaller numbers aren't used

  void addPage(const std::string& page) {
    file_ += page;
    sizes_.push_back(page.size());
  }

  void writeSection(const DwgSection& section, std::string& entries) {
    places_.push_back(file_.size());
    const size_t pageSize = pageSizeOf(section), pages = (section.data.size() + pageSize - 1) / pageSize;
    const bool isSecret = section.name == "AcDb:FileDepList";
    // Eight numbers, which the reader takes as the 64 bytes before the name. The name's size
    // counts two bytes per letter and the final zero: 11 letters give 24.
    int64s(entries, {section.data.size(), pageSize, isSecret ? 2u : 0u, knownSection(section).hash,
                     2 * (section.name.size() + 1), 0, uint64_t(section.plainPage ? kPlain : kCompressed), pages});
    // Widens each letter to 16 bits, which is right for ASCII names only.
    for (char letter : section.name) (entries += letter) += '\0';
    entries.append(2, '\0');
    struct Page {
      uint64_t size, packedSize, sum, packedSum;
      std::string content;
    };
    std::vector<Page> all(pages);
    onThreads(pages, pagesAtOnce, [&](size_t i, size_t end) {
      for (; i < end; ++i) {
        const std::string data = section.data.substr(i * pageSize, pageSize);
        const std::string content = section.plainPage ? data : packed(data);
        all[i] = {data.size(), content.size(), sumOfContents(data), sumOfPage(content),
                  section.plainPage ? plainPage(data, pageSize) : compressedPage(content)};
      }
    });
    for (size_t offset = 0; const Page& page : all) {
      // Has to precede addPage, because sizes_.size() then still gives the number of the page
      // about to be added.
      int64s(entries, {std::exchange(offset, offset + pageSize), pageSize, firstPage + sizes_.size(), page.size,
                       page.packedSize, page.sum, page.packedSum});
      addPage(page.content);
    }
  }

  static std::string compressedPage(const std::string& content) {
    std::string page = withParities(filledUp(content), PageKind2007::kData);
    fillPage(page, roundUp(page.size(), alignment));
    return page;
  }

  // The parities follow the data.
  static std::string plainPage(const std::string& data, size_t pageSize) {
    const size_t contents = dataBytesPerBlock(PageKind2007::kData);
    std::string page = filledUp(data), all;
    for (size_t at = 0; at < page.size(); at += contents) {
      std::string block = page.substr(at, contents);
      // Only the copy used for the parities is filled to a whole block. The data themselves stay
      // contiguous, so sectionOf2007 can copy them straight from the file.
      fillPage(block, contents);
      all += parities(block, PageKind2007::kData);
    }
    page += all;
    // The size follows from pageSize, not from the data, so a short last page takes as much room
    // as the others.
    fillPage(page, roundUp(pageSize + (pageSize + contents - 1) / contents * (blockSize - contents), alignment));
    return page;
  }

  std::string headOf(const Map& pages, const Map& sections, size_t sectionCount, size_t pageCount) const {
    // These numbers belong together.
    constexpr uint64_t seeds[] = {0xF55E7C06105566CB, 0xC39D78E610598201, 0x754030E01F44479F, 0x469D1EDC058C72B2};
    constexpr uint64_t key = 0x899D596E81E31450;
    // With seven pages besides the two page maps, pageCount is 9: the last page map has number 11,
    // the last section map 9.
    const uint64_t lastPage = firstPage + pageCount - 1, lastMapPage = lastPage - 2;
    std::string values;
    // HeadNumber lists places in this order: the repeats of the page map, for instance, are at 3.
    // With the sum below there are 34 numbers, the 272 bytes that the reader expects.
    int64s(values, {0x70,
                    file_.size() + headSize,
                    pages.packedSum,
                    pages.repeats,
                    seeds[0],
                    pages.page.size(),  // place of the second map
                    lastPage,
                    0,  // place of the first map
                    lastPage - 1,
                    file_.size() - pagesAt,  // place of the copy of the head
                    pages.packedSize,
                    pages.size,
                    pageCount,
                    lastPage,
                    0x20,
                    0x40,
                    pages.sum,
                    usualPage,
                    4,
                    1,
                    sectionCount,
                    sections.sum,
                    sections.packedSize,
                    lastMapPage,
                    lastMapPage - 1,
                    sections.size,
                    sections.packedSum,
                    sections.repeats,
                    seeds[1],
                    0x60100,
                    0,
                    seeds[2],
                    seeds[3]});
    std::string whole = values;
    appendInt64(whole, 0);
    appendInt64(values, sumOfHead(whole));

    const std::string content = packed(values);
    std::string keys, data, all;
    int64s(keys, {key, std::rotl(key, int(key & 31))});
    // These four numbers are the 32 bytes before the content; the reader takes the content's size
    // from the last.
    int64s(data, {sumOfKey(keys), key, sumOfHead(content), content.size()});
    data = filledUp(data + content);
    constexpr size_t blocks = 3;
    // One copy has at most 32 + 272 = 304 bytes, since packed never enlarges, and is repeated
    // while a whole one fits.
    const size_t most = blocks * dataBytesPerBlock(PageKind2007::kSystem);
    while (all.size() + data.size() <= most) all += data;
    fillPage(all, most);
    std::string head = withParities(all, PageKind2007::kSystem);
    fillPage(head, headSize - 5 * sizeof(uint64_t));
    int64s(head, {0x9E8AF015B03E3CE3, 0xE7D86EA4C77F519B, 0x4C0B31C29E60FD9B, 0xDF29EF0AD1B6203B, 0xB5802CC7894D6149});
    return head;
  }

  std::string file_;
  std::vector<size_t> sizes_;   // sizes of all pages except the page maps
  std::vector<size_t> places_;  // offsets of the sections
};

}  // namespace

size_t firstSectionPlace2007(const std::vector<DwgSection>& sections) {
  // The same calculation as in write, so the sections must have the same sizes in both calls,
  // apart from the first.
  return pagesAt + 2 * sizeOfPageMap(pageCount(sections));
}

std::string fileOfSections2007(const std::vector<DwgSection>& sections, int codePage) {
  return SectionWriter2007().write(sections, codePage);
}

namespace {

std::vector<uint64_t> numbersIn(std::string_view data, size_t at = 0, size_t count = SIZE_MAX) {
  std::vector<uint64_t> numbers;
  // A number cut off at the end is left out, so callers compare the count before they use an
  // index.
  for (; at + 8 <= data.size() && numbers.size() < count; at += 8) {
    uint64_t number = 0;
    for (size_t i = 8; i--;) number = number << 8 | uint8_t(data[at + i]);
    numbers.push_back(number);
  }
  return numbers;
}

size_t blocksFor(size_t size, PageKind2007 code) {
  return (size + dataBytesPerBlock(code) - 1) / dataBytesPerBlock(code);
}

std::string mapIn(std::string_view page, size_t packedSize, size_t size, size_t repeats) {
  const size_t blocks = blocksFor(roundUp(packedSize, 8) * repeats, PageKind2007::kSystem);
  return decompressPage2007(withoutParities(page, blocks, packedSize, PageKind2007::kSystem), size);
}

}  // namespace

// Numbers in the head of the container.
enum HeadNumber {
  kPageMapRepeats = 3,
  kPageMapPackedSize = 10,
  kPageMapSize = 11,
  kSectionMapPackedSize = 22,
  kSectionMapPage = 24,
  kSectionMapSize = 25,
  kSectionMapRepeats = 27
};

RawBytes sectionOf2007(std::string_view file, std::string_view name, SectionFacts* facts) {
  const auto from = [&](size_t at) { return file.substr(std::min(at, file.size())); };
  constexpr size_t outerSize = 717, blocks = 3, packedAt = 32, headSize = 34 * 8;
  const std::string outer = withoutParities(from(headAt), blocks, outerSize, PageKind2007::kSystem);
  const std::vector<uint64_t> start = numbersIn(outer, 0, 4);
  if (start.size() < 4) return {};
  const std::string packedHead = outer.substr(packedAt, start[3] & UINT32_MAX);
  const std::vector<uint64_t> head = numbersIn(decompressPage2007(packedHead, headSize));
  if (head.size() * 8 < headSize) return {};
  std::map<uint64_t, size_t> places;  // of the pages
  const std::vector<uint64_t> pages =
      numbersIn(mapIn(from(pagesAt), head[kPageMapPackedSize], head[kPageMapSize], head[kPageMapRepeats]));
  // Each pair is a size and a number. place has to grow by the size before i moves on: two page
  // maps of 0x400 put the first section at 0x480 + 0x800 = 0xC80.
  for (size_t i = 0, place = pagesAt; i + 1 < pages.size(); place += pages[i], i += 2) places[pages[i + 1]] = place;
  const std::string sections = mapIn(from(places[head[kSectionMapPage]]), head[kSectionMapPackedSize],
                                     head[kSectionMapSize], head[kSectionMapRepeats]);
  constexpr size_t sectionHead = 64, pageHead = 56;
  for (size_t at = 0; at < sections.size();) {
    const std::vector<uint64_t> section = numbersIn(sections, at, sectionHead / 8);
    if (section.size() < sectionHead / 8) break;
    // Sizes from a damaged file are limited here, so that they can't ask for huge memory or move
    // at far beyond the map.
    const size_t size = std::min(section[0], largestSection(file)), nameSize = std::min(section[4], sections.size()),
                 count = section[7];
    std::string own;  // without the upper halves of the letters
    // Stops before the final zero: a name size of 24 gives 11 letters.
    for (size_t i = 0; i + 2 < nameSize && at + sectionHead + i < sections.size(); i += 2)
      own += sections[at + sectionHead + i];
    at += sectionHead + nameSize;
    std::vector<std::vector<uint64_t>> pages;
    for (size_t i = 0; i < count && at < sections.size(); ++i, at += pageHead) {
      std::vector<uint64_t> page = numbersIn(sections, at, pageHead / 8);
      // Entries of other sections are read too, so that at reaches the next section.
      if (own == name && page.size() == pageHead / 8) pages.push_back(std::move(page));
    }
    if (own != name) continue;
    std::ranges::sort(pages);  // by their offsets in the section, as their sizes differ
    std::vector<size_t> borders;
    for (std::vector<uint64_t>& page : pages) {
      borders.push_back(std::min(page[0], size));
      page[2] = places[page[2]];
    }
    // The end of the last page: its offset plus its plain size, limited to the section.
    borders.push_back(pages.empty() ? 0 : std::min(pages.back()[0] + pages.back()[3], size));
    const bool isPlain = section[6] == kPlain;
    if (facts) *facts = {0, 0, isPlain ? section[1] : 0, uint32_t(section[3])};
    return joinPages(borders, [&](size_t i, char* out, size_t room) {
      const size_t whole = pages[i][3], packedSize = pages[i][4];
      if (isPlain) return from(pages[i][2]).copy(out, room);
      const size_t count = blocksFor(roundUp(packedSize, 8), PageKind2007::kData);
      return decompressPage2007(withoutParities(from(pages[i][2]), count, packedSize, PageKind2007::kData), whole)
          .copy(out, room);
    });
  }
  return {};
}
