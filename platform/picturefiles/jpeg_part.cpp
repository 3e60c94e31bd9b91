#include <cstdio>

#include <jpeglib.h>

#include "picturefiles/own_formats.h"

// Hidden blocks take the light of the nearest in their row, or of the nearest row: no edge of a clip shows another.
static void hideOthers(jpeg_decompress_struct& in, jvirt_barray_ptr* blocks, const PixelRuns& seen) {
  for (int i = 0; i < in.num_components; ++i) {
    const jpeg_component_info& color = in.comp_info[i];
    const auto columnOf = [&](int x) { return x * color.h_samp_factor / (in.max_h_samp_factor * DCTSIZE); };
    const auto rowOf = [&](int y) { return y * color.v_samp_factor / (in.max_v_samp_factor * DCTSIZE); };
    const int columns = int(color.width_in_blocks), rows = int(color.height_in_blocks);
    std::vector<JCOEF> light(size_t(columns), JCOEF(0));
    const auto hide = [&](int y, const std::vector<bool>& isSeen) {
      JBLOCK* const row = in.mem->access_virt_barray(j_common_ptr(&in), blocks[i], JDIMENSION(y), 1, TRUE)[0];
      const auto first = std::ranges::find(isSeen, true);
      for (int x = 0; x < columns; ++x) {
        if (isSeen[size_t(x)]) {
          light[size_t(x)] = row[x][0];
          continue;
        }
        if (first != isSeen.end()) light[size_t(x)] = x ? light[size_t(x) - 1] : row[first - isSeen.begin()][0];
        std::ranges::fill(row[x], JCOEF(0));
        row[x][0] = light[size_t(x)];
      }
    };
    auto next = seen.begin();
    const int first = rowOf(next->row);
    for (int y = first; y < rows; ++y) {
      std::vector<bool> isSeen(size_t(columns), false);
      for (; next != seen.end() && rowOf(next->row) == y; ++next)
        std::fill(isSeen.begin() + columnOf(next->from), isSeen.begin() + columnOf(next->to - 1) + 1, true);
      hide(y, isSeen);
      for (int above = y - 1; y == first && above >= 0; --above) hide(above, std::vector<bool>(size_t(columns), false));
    }
  }
}

std::string partOfJpeg(std::string_view file, const PixelRuns& seen) {
  jpeg_error_mgr errors;
  jpeg_decompress_struct in;
  jpeg_compress_struct out;
  in.err = out.err = jpeg_std_error(&errors);
  jpeg_create_decompress(&in);
  jpeg_create_compress(&out);
  jpeg_mem_src(&in, reinterpret_cast<const unsigned char*>(file.data()), file.size());
  jpeg_read_header(&in, TRUE);
  jvirt_barray_ptr* const blocks = jpeg_read_coefficients(&in);
  hideOthers(in, blocks, seen);
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  jpeg_mem_dest(&out, &bytes, &size);
  jpeg_copy_critical_parameters(&in, &out);
  out.optimize_coding = TRUE;
  if (in.progressive_mode) jpeg_simple_progression(&out);
  jpeg_write_coefficients(&out, blocks);
  jpeg_finish_compress(&out);
  const std::string part(reinterpret_cast<char*>(bytes), size);
  std::free(bytes);
  jpeg_destroy_compress(&out);
  jpeg_destroy_decompress(&in);
  return part;
}
