// CALS raster files: a header of text records, then one image with the fax compression "Group 4". TIFF files contain
// such images, too, so the data are read as one.
#include "picturefiles/own_formats.h"

namespace {

constexpr size_t headerSize = 2048;

// The numbers after a keyword of the header: "rpelcnt: 003312,004380".
std::array<int, 2> numbersAfter(std::string_view file, std::string_view keyword) {
  constexpr size_t recordSize = 128;
  const std::string_view header = file.substr(0, headerSize);
  const size_t at = header.find(keyword);
  if (at == header.npos) return {};
  const std::string record(header.substr(at + keyword.size(), recordSize - keyword.size()));
  std::array<int, 2> numbers{};
  std::sscanf(record.c_str(), "%9d ,%9d", &numbers[0], &numbers[1]);
  return numbers;
}

bool isCals(std::string_view file) {
  return file.size() > headerSize && numbersAfter(file, "rpelcnt:")[1] && numbersAfter(file, "rtype:")[0];
}

std::string asTiff(std::string_view fax, int width, int height) {
  enum Type { kShort = 3, kLong = 4 };
  struct Entry {
    uint32_t tag, type, value;
  };
  constexpr uint32_t group4 = 4, entryCount = 9, dataAt = 8 + 2 + 12 * entryCount + 4;
  const Entry entries[entryCount]{{256, kLong, uint32_t(width)},
                                  {257, kLong, uint32_t(height)},
                                  {258, kShort, 1},
                                  {259, kShort, group4},
                                  {262, kShort, 0},  // 0 is white
                                  {273, kLong, dataAt},
                                  {277, kShort, 1},
                                  {278, kLong, uint32_t(height)},
                                  {279, kLong, uint32_t(fax.size())}};
  std::string tiff = "II*";
  const auto add = [&](uint32_t value, int size) {
    for (int i = 0; i < size; ++i) tiff += char(value >> 8 * i);
  };
  add(0, 1);
  add(8, 4);
  add(entryCount, 2);
  for (const auto& [tag, type, value] : entries) {
    add(tag, 2);
    add(type, 2);
    add(1, 4);
    add(value, 4);
  }
  add(0, 4);
  return tiff.append(fax);
}

struct Step {
  int x, y;
};
// Directions are stored as angles, counterclockwise from the right.
Step stepAt(int degrees) {
  constexpr Step steps[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
  return steps[degrees / 90 % 4];
}

bool readCals(std::string_view file, int& width, int& height, ImageInfo& info, Pixels* pixels) {
  const auto [across, down] = numbersAfter(file, "rpelcnt:");
  const auto [direction, turn] = numbersAfter(file, "rorient:");  // of the pixels; from there to the next row
  const int density = numbersAfter(file, "rdensty:")[0];
  const bool isTiled = numbersAfter(file, "rtype:")[0] != 1;
  if (isTiled || across <= 0 || down <= 0 || direction < 0 || turn < 0) return false;
  const Step along = stepAt(direction), next = stepAt(direction + (turn % 360 == 90 ? 90 : 270));
  const bool isUpright = along.y == 0;
  if (pixels) {
    Pixels scan;
    ImageInfo ofTiff;
    if (!loadPicture(asTiff(file.substr(headerSize), across, down), scan, ofTiff)) return false;
    if (along.x == 1 && next.y == 1) {
      *pixels = std::move(scan);
    } else {
      Pixels turned(isUpright ? scan.width : scan.height, isUpright ? scan.height : scan.width);
      const int left = along.x + next.x < 0 ? turned.width - 1 : 0, top = along.y + next.y < 0 ? turned.height - 1 : 0;
      for (int y = 0; y < scan.height; ++y)
        for (int x = 0; x < scan.width; ++x)
          turned.at(left + x * along.x + y * next.x, top + x * along.y + y * next.y) = scan.at(x, y);
      *pixels = std::move(turned);
    }
  }
  width = isUpright ? across : down;
  height = isUpright ? down : across;
  info = {L"cals", 1, double(density), double(density)};
  return true;
}

}  // namespace

const OwnFormat calsFormat{isCals, readCals};
