#include "database/files/coded_file.h"

#include <algorithm>
#include <bit>
#include <map>

#include "database/files/page_coding.h"
#include "database/files/page_packing.h"

namespace {

constexpr size_t headAt = 0x80, headSize = 0x400, pagesAt = headAt + headSize, alignment = 0x20;
constexpr size_t usualPage = 0xF800;

size_t roundUp(size_t size, size_t step) { return (size + step - 1) / step * step; }

void int64(std::string& out, uint64_t value) {
  for (int i = 0; i < 8; ++i) out += char(value >> 8 * i);
}
void int64s(std::string& out, std::initializer_list<uint64_t> values) {
  for (uint64_t value : values) int64(out, value);
}

struct KnownPart {
  std::string_view name;
  uint32_t hash;
  size_t page = usualPage;
};
constexpr KnownPart known[] = {
    {"AcDb:FileDepList", 0x6C4205CA},  {"AcDb:AppInfo", 0x3FA0043E},          {"AcDb:Preview", 0x40AA0473},
    {"AcDb:SummaryInfo", 0x717A060F},  {"AcDb:RevHistory", 0x60A205B3, 4096}, {"AcDb:AcDbObjects", 0x674C05A9},
    {"AcDb:ObjFreeSpace", 0x77E2061F}, {"AcDb:Template", 0x4A1404CE, 1024},   {"AcDb:Handles", 0x3F6E0450},
    {"AcDb:Classes", 0x3F54045F},      {"AcDb:AuxHeader", 0x54F0050A, 2048},  {"AcDb:Header", 0x32B803D9, 2048}};

const KnownPart& knownPart(const FilePart& part) { return *std::ranges::find(known, part.name, &KnownPart::name); }
size_t pageSizeOf(const FilePart& part) { return part.plainPage ? part.plainPage : knownPart(part).page; }

std::string filledUp(std::string data) {  // to a multiple of 8 bytes
  data.resize(roundUp(data.size(), 8));
  return data;
}

std::string packed(const std::string& data) {
  std::string packed = packCodedPage(data);
  return packed.size() < data.size() ? packed : data;
}

// Maps of pages and of sections. Each is stored twice, and its contents as often as its page holds them.
struct Map {
  size_t size = 0, packedSize = 0, repeats = 0;
  uint64_t sum = 0, packedSum = 0;
  std::string page;
};

size_t sizeOfMapPage(size_t size) {
  constexpr size_t contents = 239;
  return std::max(headSize, roundUp((2 * roundUp(size, 8) + contents - 1) / contents * blockSize, alignment));
}

Map mapOf(const std::string& data, size_t pageSize) {
  const std::string content = packed(data), whole = filledUp(content);
  Map map{data.size(),     content.size(),     pageSize / blockSize * contentsOfBlock(PageCode::kSystem) / whole.size(),
          sumOfPage(data), sumOfPage(content), {}};
  std::string all;
  for (size_t i = 0; i < map.repeats; ++i) all += whole;
  map.page = coded(all, PageCode::kSystem);
  fillPage(map.page, pageSize);
  return map;
}

size_t pageCount(const std::vector<FilePart>& parts) {
  constexpr size_t maps = 4;
  size_t count = maps + 1;  // the first section has one page
  for (size_t i = 1; i < parts.size(); ++i)
    count += (parts[i].data.size() + pageSizeOf(parts[i]) - 1) / pageSizeOf(parts[i]);
  return count;
}

size_t sizeOfPageMap(size_t pages) {
  constexpr size_t entry = 16, spare = 5;
  return sizeOfMapPage(entry * (pages + spare));
}

class CodedFile {
 public:
  std::string write(const std::vector<FilePart>& parts, int codePage) {
    const size_t pageMapSize = sizeOfPageMap(pageCount(parts));
    file_.resize(pagesAt + 2 * pageMapSize);
    std::string entries;
    for (const FilePart& part : parts) writePart(part, entries);
    int64s(entries, {0, usualPage, 0, 0, 0, 0, kCoded, 0});  // the last section is empty
    const Map partMap = mapOf(entries, sizeOfMapPage(entries.size()));
    for (int i = 0; i < 2; ++i) addPage(partMap.page);

    const size_t count = sizes_.size() + 2;
    std::string pages;
    for (size_t i = 0; i < 2; ++i) int64s(pages, {pageMapSize, firstPage + sizes_.size() + i});
    for (size_t i = 0; i < sizes_.size(); ++i) int64s(pages, {sizes_[i], firstPage + i});
    const Map pageMap = mapOf(pages, pageMapSize);
    for (size_t i = 0; i < 2; ++i) file_.replace(pagesAt + i * pageMapSize, pageMapSize, pageMap.page);

    const std::string head = headOf(pageMap, partMap, parts.size() + 1, count);
    file_.replace(headAt, headSize, head);
    file_.replace(0, headAt, startOfPages(OdDb::k2007, codePage, [&](std::string_view name) {
                    const auto part = std::ranges::find(parts, name, &FilePart::name);
                    return part == parts.end() ? 0 : places_[size_t(part - parts.begin())];
                  }));
    return std::move(file_ += head);
  }

 private:
  enum { kPlain = 1, kCoded = 4 };
  static constexpr size_t firstPage = 3;  // smaller numbers aren't used

  void addPage(const std::string& page) {
    file_ += page;
    sizes_.push_back(page.size());
  }

  void writePart(const FilePart& part, std::string& entries) {
    places_.push_back(file_.size());
    const size_t pageSize = pageSizeOf(part), pages = (part.data.size() + pageSize - 1) / pageSize;
    const bool isSecret = part.name == "AcDb:FileDepList";
    int64s(entries, {part.data.size(), pageSize, isSecret ? 2u : 0u, knownPart(part).hash, 2 * (part.name.size() + 1),
                     0, uint64_t(part.plainPage ? kPlain : kCoded), pages});
    for (char letter : part.name) (entries += letter) += '\0';
    entries.append(2, '\0');
    for (size_t offset = 0; offset < part.data.size(); offset += pageSize) {
      const std::string data = part.data.substr(offset, pageSize), content = part.plainPage ? data : packed(data);
      int64s(entries, {offset, pageSize, firstPage + sizes_.size(), data.size(), content.size(), sumOfContents(data),
                       sumOfPage(content)});
      addPage(part.plainPage ? plainPage(data, pageSize) : codedPage(content));
    }
  }

  static std::string codedPage(const std::string& content) {
    std::string page = coded(filledUp(content), PageCode::kData);
    fillPage(page, roundUp(page.size(), alignment));
    return page;
  }

  // The parities follow the data.
  static std::string plainPage(const std::string& data, size_t pageSize) {
    const size_t contents = contentsOfBlock(PageCode::kData);
    std::string page = filledUp(data), all;
    for (size_t at = 0; at < page.size(); at += contents) {
      std::string block = page.substr(at, contents);
      fillPage(block, contents);
      all += parities(block, PageCode::kData);
    }
    page += all;
    fillPage(page, roundUp(pageSize + (pageSize + contents - 1) / contents * (blockSize - contents), alignment));
    return page;
  }

  std::string headOf(const Map& pages, const Map& parts, size_t partCount, size_t pageCount) const {
    // These numbers belong together.
    constexpr uint64_t seeds[] = {0xF55E7C06105566CB, 0xC39D78E610598201, 0x754030E01F44479F, 0x469D1EDC058C72B2};
    constexpr uint64_t key = 0x899D596E81E31450;
    const uint64_t lastPage = firstPage + pageCount - 1, lastPartPage = lastPage - 2;
    std::string values;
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
                    partCount,
                    parts.sum,
                    parts.packedSize,
                    lastPartPage,
                    lastPartPage - 1,
                    parts.size,
                    parts.packedSum,
                    parts.repeats,
                    seeds[1],
                    0x60100,
                    0,
                    seeds[2],
                    seeds[3]});
    std::string whole = values;
    int64(whole, 0);
    int64(values, sumOfHead(whole));

    const std::string content = packed(values);
    std::string keys, data, all;
    int64s(keys, {key, std::rotl(key, int(key & 31))});
    int64s(data, {sumOfKey(keys), key, sumOfHead(content), content.size()});
    data = filledUp(data + content);
    constexpr size_t blocks = 3;
    const size_t most = blocks * contentsOfBlock(PageCode::kSystem);
    while (all.size() + data.size() <= most) all += data;
    fillPage(all, most);
    std::string head = coded(all, PageCode::kSystem);
    fillPage(head, headSize - 5 * sizeof(uint64_t));
    int64s(head, {0x9E8AF015B03E3CE3, 0xE7D86EA4C77F519B, 0x4C0B31C29E60FD9B, 0xDF29EF0AD1B6203B, 0xB5802CC7894D6149});
    return head;
  }

  std::string file_;
  std::vector<size_t> sizes_;   // of all pages but the page maps
  std::vector<size_t> places_;  // of the sections
};

}  // namespace

size_t firstCodedPlace(const std::vector<FilePart>& parts) { return pagesAt + 2 * sizeOfPageMap(pageCount(parts)); }

std::string codedFile(const std::vector<FilePart>& parts, int codePage) { return CodedFile().write(parts, codePage); }

namespace {

std::vector<uint64_t> numbersIn(std::string_view data, size_t at = 0, size_t count = SIZE_MAX) {
  std::vector<uint64_t> numbers;
  for (; at + 8 <= data.size() && numbers.size() < count; at += 8) {
    uint64_t number = 0;
    for (size_t i = 8; i--;) number = number << 8 | uint8_t(data[at + i]);
    numbers.push_back(number);
  }
  return numbers;
}

size_t blocksFor(size_t size, PageCode code) { return (size + contentsOfBlock(code) - 1) / contentsOfBlock(code); }

std::string decodedMap(std::string_view page, size_t packedSize, size_t size, size_t repeats) {
  const size_t blocks = blocksFor(roundUp(packedSize, 8) * repeats, PageCode::kSystem);
  return unpackCodedPage(decoded(page, blocks, packedSize, PageCode::kSystem), size);
}

}  // namespace

std::string partOfCodedPages(std::string_view file, std::string_view name) {
  const auto from = [&](size_t at) { return file.substr(std::min(at, file.size())); };
  constexpr size_t outerSize = 717, blocks = 3, packedAt = 32, headSize = 34 * 8;
  const std::string outer = decoded(from(headAt), blocks, outerSize, PageCode::kSystem);
  const std::vector<uint64_t> start = numbersIn(outer, 0, 4);
  if (start.size() < 4) return {};
  const std::string packedHead = outer.substr(packedAt, start[3] & UINT32_MAX);
  const std::vector<uint64_t> head = numbersIn(unpackCodedPage(packedHead, headSize));
  if (head.size() * 8 < headSize) return {};
  std::map<uint64_t, size_t> places;  // of the pages
  const std::vector<uint64_t> pages = numbersIn(decodedMap(from(pagesAt), head[10], head[11], head[3]));
  for (size_t i = 0, place = pagesAt; i + 1 < pages.size(); place += pages[i], i += 2) places[pages[i + 1]] = place;
  const std::string parts = decodedMap(from(places[head[24]]), head[22], head[25], head[27]);
  constexpr size_t partHead = 64, pageHead = 56;
  for (size_t at = 0; at < parts.size();) {
    const std::vector<uint64_t> part = numbersIn(parts, at, partHead / 8);
    if (part.size() < partHead / 8) break;
    const size_t size = std::min(part[0], largestPart(file)), nameSize = std::min(part[4], parts.size()),
                 count = part[7];
    std::string own;  // without the upper halves of the letters
    for (size_t i = 0; i + 2 < nameSize && at + partHead + i < parts.size(); i += 2) own += parts[at + partHead + i];
    at += partHead + nameSize;
    std::vector<std::vector<uint64_t>> pages;
    for (size_t i = 0; i < count && at < parts.size(); ++i, at += pageHead) {
      std::vector<uint64_t> page = numbersIn(parts, at, pageHead / 8);
      if (own == name && page.size() == pageHead / 8) pages.push_back(std::move(page));
    }
    if (own != name) continue;
    for (std::vector<uint64_t>& page : pages) page[2] = places[page[2]];
    return joinPages(pages.size(), size, pages.empty() ? 0 : pages.front()[3], [&](size_t i) {
      const size_t whole = pages[i][3], packedSize = pages[i][4];
      const size_t count = blocksFor(roundUp(packedSize, 8), PageCode::kData);
      return unpackCodedPage(decoded(from(pages[i][2]), count, packedSize, PageCode::kData), whole);
    });
  }
  return {};
}
