/*
 * Reads PNG, JPEG and WebP files into RGBA, makes smaller or resized copies, and writes PNG and
 * JPEG. Pixels::Decode picks a decoder by the first bytes; that one checks the size before it
 * takes memory for the pixels and hands them over only after success, so a failure leaves the
 * caller's picture as it was. The libraries count rows from the top, so these are turned over on
 * the way, by a negative stride, by counting backwards or by a copy. Errors come back as text,
 * empty for none.
 */
#include "engine/files/Pixels.h"

#include <jerror.h>
#include <jpeglib.h>
#include <png.h>
#include <webp/decode.h>

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/data/Files.h"

namespace {

// In pixels: 8192 x 8192 is exactly the largest, and takes 256 MiB as RGBA.
constexpr int64_t LongestSide = 16384, LargestPicture = 64 << 20;
constexpr long MostForJpeg = 1 << 30;  // that a JPEG in several passes may take besides

std::string TooLarge(int64_t width, int64_t height) {
  return "the picture is too large: " + std::to_string(width) + " x " + std::to_string(height);
}

std::string SizeError(int64_t width, int64_t height) {
  if (width <= 0 || height <= 0) return "the picture is empty";
  // The sides are tested before their product, which thus stays far from overflowing.
  if (width > LongestSide || height > LongestSide || width * height > LargestPicture) return TooLarge(width, height);
  return "";
}

// The library's own short form reports errors without jumping over our frames.
std::string DecodePng(std::span<const uint8_t> file, Pixels& into) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  // Frees what the library holds, whichever return is taken; the message is copied into the answer
  // before that.
  struct End {
    png_image& image;
    ~End() { png_image_free(&image); }
  } end{image};
  if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) return image.message;
  if (std::string wrong = SizeError(image.width, image.height); !wrong.empty()) return wrong;
  image.format = PNG_FORMAT_RGBA;
  Pixels pixels(static_cast<int>(image.width), static_cast<int>(image.height));
  // The negative stride puts the top row of the file last in memory.
  if (!png_image_finish_read(&image, nullptr, pixels.rgba.data(), -static_cast<png_int_32>(image.width * 4), nullptr)) {
    return image.message;
  }
  into = std::move(pixels);
  return "";
}

// Errors jump back into the functions below, which therefore own nothing: what they fill belongs to their callers.
struct JpegErrors : jpeg_error_mgr {
  std::jmp_buf back;
  char message[JMSG_LENGTH_MAX];

  JpegErrors() : jpeg_error_mgr() {
    jpeg_std_error(this);
    // The library's own handler would end the process. The cast holds because info->err points to
    // the base of a JpegErrors.
    error_exit = [](j_common_ptr info) {
      auto* errors = static_cast<JpegErrors*>(info->err);
      errors->format_message(info, errors->message);
      std::longjmp(errors->back, 1);
    };
    emit_message = [](j_common_ptr info, int) {
      if (info->err->msg_code == JWRN_JPEG_EOF) info->err->error_exit(info);  // the file was cut
    };
  }
};

// Thousands of passes over a few bytes each would keep a core busy for minutes.
constexpr int MostPasses = 200;
void CountPasses(j_common_ptr info) {
  if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > MostPasses) ERREXIT(info, JERR_BAD_PROGRESSION);
}

bool ReadJpeg(jpeg_decompress_struct& info, JpegErrors& errors, Pixels& into, std::string& wrong) {
  // A jump comes back to this line with 1 and ends as false. It is valid only while this function
  // runs, so the reading has to happen inside it.
  if (setjmp(errors.back)) return false;
  jpeg_read_header(&info, TRUE);
  jpeg_calc_output_dimensions(&info);
  // Phones take larger pictures than we hold: such a one comes in half its size, or a quarter, or an eighth.
  while (!(wrong = SizeError(info.output_width, info.output_height)).empty()) {
    // 12000 x 9000 has too many pixels, 6000 x 4500 fits. If even an eighth is too large the
    // answer is still true, and the caller finds the reason in wrong.
    if (info.scale_denom == 8) return true;
    info.scale_denom *= 2;
    jpeg_calc_output_dimensions(&info);
  }
  bool inks = info.jpeg_color_space == JCS_CMYK || info.jpeg_color_space == JCS_YCCK;
  // The library can't turn inks into RGB, so it gives the four inks, which take as many bytes as
  // RGBA.
  info.out_color_space = inks ? JCS_CMYK : JCS_EXT_RGBA;
  into = Pixels(static_cast<int>(info.output_width), static_cast<int>(info.output_height));
  jpeg_start_decompress(&info);
  while (info.output_scanline < info.output_height) {
    uint8_t* row = into.At(0, into.height - 1 - static_cast<int>(info.output_scanline));
    jpeg_read_scanlines(&info, &row, 1);
    for (uint8_t* p = row; inks && p < row + into.width * 4; p += 4) {  // such files hold the inks inverted
      // Red is cyan times black: 200 and 128 give 200 * 128 / 255 = 100.
      for (int i = 0; i < 3; ++i) p[i] = static_cast<uint8_t>(p[i] * p[3] / 255);
      p[3] = 255;
    }
  }
  return true;
}

std::string DecodeJpeg(std::span<const uint8_t> file, Pixels& into) {
  jpeg_decompress_struct info;
  JpegErrors errors;
  // Creating clears the struct except for err, so err is set before it and the rest after.
  info.err = &errors;
  jpeg_create_decompress(&info);
  jpeg_progress_mgr progress{};
  progress.progress_monitor = CountPasses;
  info.progress = &progress;
  info.mem->max_memory_to_use = MostForJpeg;
  jpeg_mem_src(&info, file.data(), file.size());
  Pixels pixels;
  std::string wrong;
  if (!ReadJpeg(info, errors, pixels, wrong)) {
    // At its memory limit the library asks for a backing store; that there is none is told as a
    // picture too large.
    wrong = errors.msg_code == JERR_NO_BACKING_STORE ? TooLarge(info.image_width, info.image_height) : errors.message;
  }
  jpeg_destroy_decompress(&info);
  if (wrong.empty()) into = std::move(pixels);
  return wrong;
}

bool WriteJpeg(jpeg_compress_struct& info, JpegErrors& errors, const Pixels& from, int quality) {
  if (setjmp(errors.back)) return false;
  info.image_width = static_cast<JDIMENSION>(from.width);
  info.image_height = static_cast<JDIMENSION>(from.height);
  // The defaults depend on in_color_space, so they are set after it. Of the four bytes the last is
  // ignored.
  info.input_components = 4;
  info.in_color_space = JCS_EXT_RGBA;
  jpeg_set_defaults(&info);
  jpeg_set_quality(&info, quality, TRUE);
  jpeg_start_compress(&info, TRUE);
  while (info.next_scanline < info.image_height) {
    auto* row = const_cast<uint8_t*>(from.At(0, from.height - 1 - static_cast<int>(info.next_scanline)));
    jpeg_write_scanlines(&info, &row, 1);
  }
  jpeg_finish_compress(&info);
  return true;
}

std::string DecodeWebp(std::span<const uint8_t> file, Pixels& into) {
  int width = 0, height = 0;
  if (!WebPGetInfo(file.data(), file.size(), &width, &height)) return "the WebP file is damaged";
  if (std::string wrong = SizeError(width, height); !wrong.empty()) return wrong;
  // Two buffers, since WebP is decoded with the top row first and turned over by the copy below.
  Pixels pixels(width, height), flipped(width, height);
  if (!WebPDecodeRGBAInto(file.data(), file.size(), pixels.rgba.data(), pixels.rgba.size(), width * 4)) {
    return "the WebP file is damaged";
  }
  for (int y = 0; y < height; ++y)
    std::memcpy(flipped.At(0, height - 1 - y), pixels.At(0, y), static_cast<size_t>(width) * 4);
  into = std::move(flipped);
  return "";
}

}  // namespace

std::string Pixels::Decode(std::span<const uint8_t> file, Pixels& into) {
  auto begins = [&](size_t at, std::string_view with) {
    return file.size() >= at + with.size() && std::memcmp(file.data() + at, with.data(), with.size()) == 0;
  };
  if (begins(0, "\x89PNG")) return DecodePng(file, into);
  if (begins(0, "\xff\xd8\xff")) return DecodeJpeg(file, into);
  if (begins(0, "RIFF") && begins(8, "WEBP")) return DecodeWebp(file, into);
  return file.empty() ? "the file is empty" : "the file is neither PNG, JPEG nor WebP";
}

Pixels Pixels::Halved() const {
  // Two parts of a pixel at a time, sixteen bits each, so that their sums have room.
  constexpr uint32_t Parts = 0x00ff00ff, Round = 0x00020002;
  Pixels half(std::max(width / 2, 1), std::max(height / 2, 1));
  // On a side of one pixel the step is 0, so that pixel counts twice. An odd side loses its last
  // column or row: a width of 5 becomes 2, and the fifth column isn't read.
  const int right = width > 1 ? 4 : 0, above = height > 1 ? width * 4 : 0;
  for (int y = 0; y < half.height; ++y) {
    const uint8_t* from = At(0, y * 2);
    uint8_t* to = half.At(0, y);
    for (int x = 0; x < half.width; ++x, from += 8, to += 4) {
      // Four parts of 255 and the 2 for rounding make 1022, well within sixteen bits. 10, 10, 11
      // and 11 give 44 >> 2 = 11.
      uint32_t even = Round, odd = Round;
      for (const uint8_t* one : {from, from + right, from + above, from + above + right}) {
        uint32_t pixel;
        std::memcpy(&pixel, one, 4);
        even += pixel & Parts;
        odd += pixel >> 8 & Parts;
      }
      // The masks drop the bits that the shift moves from the upper part into the lower.
      uint32_t mean = (even >> 2 & Parts) | (odd >> 2 & Parts) << 8;
      std::memcpy(to, &mean, 4);
    }
  }
  return half;
}

Pixels Pixels::Resized(int toWidth, int toHeight) const {
  if (toWidth == width && toHeight == height) return *this;
  // 1000 x 600 to 200 x 100 goes over 500 x 300 and 250 x 150; the rest is blended below.
  if (toWidth * 2 <= width && toHeight * 2 <= height) return Halved().Resized(toWidth, toHeight);
  Pixels to(toWidth, toHeight);
  auto place = [](int at, int count, int from, int& low, int& high) {
    // Centres of pixels are matched: when 4 are stretched to 8, pixel 1 lies at 1.5 * 4 / 8 - 0.5
    // = 0.25, a quarter of the way from 0 to 1. The clamp keeps the outer ones inside the picture.
    float middle =
        std::clamp((static_cast<float>(at) + 0.5f) * static_cast<float>(from) / static_cast<float>(count) - 0.5f, 0.0f,
                   static_cast<float>(from - 1));
    low = static_cast<int>(middle);
    high = std::min(low + 1, from - 1);
    return middle - static_cast<float>(low);
  };
  for (int y = 0; y < toHeight; ++y) {
    int below, above;
    float up = place(y, toHeight, height, below, above);
    for (int x = 0; x < toWidth; ++x) {
      int left, right;
      float across = place(x, toWidth, width, left, right);
      const uint8_t *a = At(left, below), *b = At(right, below), *c = At(left, above), *d = At(right, above);
      for (int i = 0; i < 4; ++i) {
        float low = static_cast<float>(a[i]) + static_cast<float>(b[i] - a[i]) * across;
        float high = static_cast<float>(c[i]) + static_cast<float>(d[i] - c[i]) * across;
        to.At(x, y)[i] = static_cast<uint8_t>(low + (high - low) * up + 0.5f);
      }
    }
  }
  return to;
}

// 8 x 2 gives 8 x 2, 4 x 1, 2 x 1 and 1 x 1: the shorter side stays at 1 once it is there.
std::vector<Pixels> Pixels::Halvings(Pixels whole) {
  std::vector<Pixels> all;
  all.push_back(std::move(whole));
  while (std::max(all.back().width, all.back().height) > 1) all.push_back(all.back().Halved());
  return all;
}

std::vector<uint8_t> Pixels::EncodePng() const {
  if (rgba.empty()) return {};
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = static_cast<png_uint_32>(width);
  image.height = static_cast<png_uint_32>(height);
  image.format = PNG_FORMAT_RGBA;
  image.flags = PNG_IMAGE_FLAG_FAST;
  std::vector<uint8_t> file(PNG_IMAGE_PNG_SIZE_MAX(image));
  png_alloc_size_t size = file.size();
  if (!png_image_write_to_memory(&image, file.data(), &size, 0, rgba.data(), -width * 4, nullptr)) return {};
  file.resize(size);
  return file;
}

std::vector<uint8_t> Pixels::EncodeJpeg(int quality) const {
  if (rgba.empty()) return {};
  jpeg_compress_struct info;
  JpegErrors errors;
  info.err = &errors;
  // Given a null buffer, the library takes one by malloc and puts its final address and size here
  // when it finishes. Destroying the compressor doesn't free it.
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  jpeg_create_compress(&info);
  jpeg_mem_dest(&info, &bytes, &size);
  std::vector<uint8_t> file;
  if (WriteJpeg(info, errors, *this, quality)) file.assign(bytes, bytes + size);
  jpeg_destroy_compress(&info);
  std::free(bytes);
  return file;
}

bool Pixels::SavePng(const std::string& path) const {
  const std::vector<uint8_t> bytes = EncodePng();
  // Empty bytes mean that encoding failed, and then no file is written.
  return !bytes.empty() && Files::Write(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}
