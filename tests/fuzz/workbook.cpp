// Workbooks: their cells are shown, changed and saved. The checksums of an archive would hold back nearly every change,
// so the input is one part: a sheet with the looks of its cells, or the records of an .xls file.
#include "packages/workbook.h"
#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "packages/archive.h"

namespace {

// Writes the bytes of the value over those at the given place. The type decides how many, which is
// why some calls name it, and the file must already reach that far.
template <class T>
void put(std::string& file, size_t at, T value) {
  file.replace(at, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
}

// Sectors of 512 bytes: the head, the folder, up to 128 tables, and one stream.
std::string compoundFile(std::string_view stream) {
  constexpr size_t sector = 512;
  constexpr uint32_t end = 0xFFFFFFFE;
  // A table holds 512 / 4 = 128 numbers. A stream of 1000 bytes takes 2 sectors, gets 2 tables and
  // begins in sector 3, after the folder in sector 0 and the tables in 1 and 2.
  const size_t sectors = stream.size() / sector + 1, tables = (sectors + 1) / (sector / 4) + 2, first = 1 + tables;
  std::string file(sector * (2 + tables), '\0');
  put(file, 0, 0xE11AB1A1E011CFD0);
  put<uint16_t>(file, 30, 9);
  put<uint32_t>(file, 48, 0);
  put(file, 60, end);
  put(file, 68, end);
  // The head lists the sectors of the tables and marks the places left over as free.
  for (size_t i = 0; i < 109; ++i) put<uint32_t>(file, 76 + 4 * i, i < tables ? uint32_t(1 + i) : 0xFFFFFFFF);
  // The head is not counted among the sectors: sector 0 begins at byte 512 and sector 1, the first
  // table, at 1024.
  const size_t next = 2 * sector;
  put(file, next, end);
  // Each number names the sector that follows: with first = 3 and two sectors, place 3 holds 4 and
  // place 4 holds the end mark.
  for (size_t i = 0; i < sectors; ++i)
    put<uint32_t>(file, next + 4 * (first + i), i + 1 < sectors ? uint32_t(first + i + 1) : end);
  constexpr std::string_view name = "Workbook";
  const size_t entry = sector;
  // Names have two bytes a letter; the second one stays zero from the filling above.
  for (size_t i = 0; i < name.size(); ++i) file[entry + 2 * i] = name[i];
  // The length is in bytes and counts the closing zero: 2 * (8 + 1) = 18.
  put<uint16_t>(file, entry + 64, 2 * (name.size() + 1));
  file[entry + 66] = 2;
  put(file, entry + 116, uint32_t(first));
  put(file, entry + 120, uint32_t(stream.size()));
  // The filling makes sure that the last sector of the stream is there in full.
  return file.append(stream).append(sector, '\0');
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TemporaryFolder folder(L"fuzz");
  static const OdString path = joinPath(folder.path(), L"book.xlsx"), saved = joinPath(folder.path(), L"saved.xlsx");
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  if (bytes.starts_with('<')) {
    // A new, empty workbook provides all the other parts of the archive.
    Workbook().save(path);
    Archive parts;
    parts.open(path);
    ArchiveWriter writer(saved);
    for (const OdString& name : parts.names()) {
      std::string part;
      parts.read(name, part);
      const bool isSheet = name.ends_with(L"sheet1.xml"), isStyles = name.ends_with(L"styles.xml");
      // Sheet and styles both get the whole input.
      writer.add(name, isSheet || isStyles ? bytes : part);
    }
    // The archive has to be finished before the book is opened from it.
    writer.close();
  } else {
    writeFile(saved, compoundFile(bytes));
  }
  Workbook book;
  if (!book.open(saved)) return -1;
  for (int i = 0; i < book.sheetCount(); ++i) {
    Sheet& sheet = book.sheet(i);
    const CellArea used = sheet.usedArea();
    // At most 21 rows and 21 columns are visited, as a damaged sheet can claim a huge area.
    for (int row = used.top; row <= std::min(used.bottom, used.top + 20); ++row) {
      for (int column = used.left; column <= std::min(used.right, used.left + 20); ++column) {
        const OdString text = sheet.text(row, column);
        sheet.look(row, column);
        sheet.mergedArea(row, column);
        sheet.columnWidth(column);
        sheet.rowHeight(row);
        sheet.setText(row, column, text);
      }
    }
  }
  book.save(path);
  return 0;
}
