/*
 * Packs bytes into the gzip format and unpacks them again in memory with zlib. Packing needs a
 * single step, because its room is measured beforehand. Unpacking lets its text grow until the
 * stream ends, fails or passes the limit.
 */
#include "base/data/GZip.h"

#include <zlib.h>

#include "base/Log.h"

namespace {

constexpr int GZipWindow = 15 + 16;  // with the header and checksum of a .gz file

void Give(z_stream& stream, std::string_view bytes) {
  // zlib counts its input in 32 bits, so the cast below would cut a larger size.
  Expect(bytes.size() <= UINT32_MAX, "More than 4 GB at once");
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  stream.avail_in = static_cast<uInt>(bytes.size());
}

}  // namespace

std::string GZip::Pack(std::string_view bytes) {
  z_stream stream{};
  deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, GZipWindow, 8, Z_DEFAULT_STRATEGY);
  Give(stream, bytes);
  std::string packed(deflateBound(&stream, bytes.size()), '\0');
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

std::optional<std::string> GZip::Unpack(std::string_view bytes, size_t most) {
  z_stream stream{};
  if (inflateInit2(&stream, GZipWindow) != Z_OK) return std::nullopt;
  Give(stream, bytes);
  std::string unpacked;
  int result = Z_OK;
  while (result == Z_OK && unpacked.size() <= most) {
    // The room at least doubles what is there, but ends one byte past the limit, which tells too
    // much from an exact fit. For 100 bytes the rooms are 464, 464 and 928.
    size_t room = std::min(std::max(unpacked.size(), bytes.size() * 4 + 64), most + 1 - unpacked.size());
    size_t before = unpacked.size();
    unpacked.resize(before + room);
    stream.next_out = reinterpret_cast<Bytef*>(unpacked.data() + before);
    stream.avail_out = static_cast<uInt>(std::min<size_t>(room, UINT32_MAX));
    size_t left = room - stream.avail_out;
    // Input that breaks off brings Z_BUF_ERROR once nothing moves any more, and that ends the loop
    // without a result.
    result = inflate(&stream, Z_NO_FLUSH);
    unpacked.resize(unpacked.size() - left - stream.avail_out);
  }
  bool whole = result == Z_STREAM_END && unpacked.size() <= most;
  inflateEnd(&stream);
  return whole ? std::optional(std::move(unpacked)) : std::nullopt;
}
