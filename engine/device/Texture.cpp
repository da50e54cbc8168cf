/*
 * Makes textures on the device, fills them and sets how they are sampled. The public constructors
 * reserve storage for the picture and all its smaller copies, then apply the options; the one that
 * takes pixels also writes them and makes the copies. Writing changes a single copy, so whoever
 * writes the largest must call UpdateMips or write the others too. Handle, size and options belong
 * together, which is why Become swaps them all at once.
 */
#include "engine/device/Texture.h"

#include <epoxy/gl.h>

#include <bit>

#include "base/Log.h"
#include "engine/device/Device.h"
#include "engine/device/TextureUpload.h"

namespace {

// `stored` is how the device keeps a pixel, while `parts` and `kind` describe the data handed to
// it. `bytes` is the room one pixel takes there.
struct Format {
  GLenum stored, parts, kind;
  size_t bytes;
};
Format Of(TextureFormat format) {
  switch (format) {
    case TextureFormat::Rgba8: return {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, 4};
    case TextureFormat::R8: return {GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1};
    case TextureFormat::Rgba16Float: return {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, 8};
    case TextureFormat::Depth: return {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, 4};
    case TextureFormat::Packed: {
      // Both packings put 4 x 4 pixels into 16 bytes, hence one byte a pixel. Which of them is
      // used depends on what TextureUpload::packing says at the time of the call.
      bool etc = TextureUpload::packing == Packing::Etc2;
      return {static_cast<GLenum>(etc ? GL_COMPRESSED_RGBA8_ETC2_EAC : GL_COMPRESSED_RGBA_BPTC_UNORM), GL_RGBA,
              GL_UNSIGNED_BYTE, 1};
    }
  }
  return {};
}

GLint Of(Wrap wrap) {
  return wrap == Wrap::Clamp ? GL_CLAMP_TO_EDGE : wrap == Wrap::Repeat ? GL_REPEAT : GL_MIRRORED_REPEAT;
}

Texture& Plain(const char* name, std::array<uint8_t, 4> color) {
  Pixels pixel(1, 1);
  std::copy(color.begin(), color.end(), pixel.rgba.begin());
  Texture& texture = *new Texture(pixel);  // for as long as the process lives, like the device
  texture.AddOwner();
  texture.name = name;
  return texture;
}

// How often a picture must be halved until this device can hold it.
int TooLarge(const Pixels& pixels) {
  // With a limit of 4096, a side of 10000 gives 5000 and then 2500, so two halvings.
  int halvings = 0;
  while (std::max(pixels.width, pixels.height) >> halvings > Device::Capabilities().textureSize) ++halvings;
  return halvings;
}

}  // namespace

Texture::Texture(int width, int height, const TextureOptions& options)
    : width_(width), height_(height), options_(options) {
  int longest = Device::Capabilities().textureSize;
  Expect(width > 0 && height > 0 && width <= longest && height <= longest,
         "A texture can't be " + std::to_string(width) + " x " + std::to_string(height));
  glGenTextures(1, &handle_);
  Device::Select(*this);
  // This storage can't change its size or number of copies later. A texture that needs another
  // size has to be made anew and taken over with Become.
  glTexStorage2D(kind(), MipCount(), Of(options.format).stored, width, height);
  ApplyOptions();
}

// Takes over a handle whose storage exists already, and from then on owns it. Only the sampling is
// set here.
Texture::Texture(uint32_t handle, int width, int height, const TextureOptions& options)
    : handle_(handle), width_(width), height_(height), options_(options) {
  ApplyOptions();
}

// The size is shifted down just as often as the pixels are halved below. Halved must round down as
// the shift does, 1001 to 500, or the rows wouldn't fit the size that is written.
Texture::Texture(const Pixels& pixels, const TextureOptions& options)
    : Texture(pixels.width >> TooLarge(pixels), pixels.height >> TooLarge(pixels), options) {
  if (int halvings = TooLarge(pixels)) {
    // The first halving happens here and the loop does the rest: for two halvings it runs once.
    Pixels smaller = pixels.Halved();
    while (--halvings) smaller = smaller.Halved();
    Write(0, 0, width_, height_, smaller.rgba.data());
  } else {
    Write(0, 0, width_, height_, pixels.rgba.data());
  }
  UpdateMips();
}

Texture::~Texture() {
  // The driver may give a deleted name to the next texture, so the device has to forget it first.
  Device::ForgetTexture(handle_);
  glDeleteTextures(1, &handle_);
}

// These settings are kept by the texture itself, so they are sent only when it is made or its
// options change, not at each drawing.
void Texture::ApplyOptions() {
  Device::NoteChange();
  Device::Select(*this);
  auto set = [this](GLenum what, GLint value) { glTexParameteri(kind(), what, value); };
  bool smooth = options_.smooth;
  set(GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
  set(GL_TEXTURE_MIN_FILTER, options_.mips ? (smooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_NEAREST)
                                           : (smooth ? GL_LINEAR : GL_NEAREST));
  set(GL_TEXTURE_WRAP_S, Of(options_.wrap.x));
  set(GL_TEXTURE_WRAP_T, Of(options_.wrap.y));
  // Sampling then gives the result of comparing a reference depth with the stored one, in place of
  // the depth itself.
  if (options_.format == TextureFormat::Depth) set(GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
  int most = Device::Capabilities().anisotropy;
  // Where the device offers no anisotropy, setting it would be an error, so it is left alone.
  if (most > 1) set(GL_TEXTURE_MAX_ANISOTROPY_EXT, std::clamp(options_.anisotropy, 1, most));
}

void Texture::SetWrap(Wraps wrap) {
  if (std::exchange(options_.wrap, wrap) != wrap) ApplyOptions();
}

int Texture::MipCount() const {
  // Halving goes on until the longer side is 1: 256 x 64 gives 9 copies, from 256 down to 1.
  return options_.mips ? std::bit_width(static_cast<unsigned>(std::max(width_, height_))) : 1;
}

size_t Texture::Bytes() const {
  size_t bytes = 0;
  for (int mip = 0; mip < MipCount(); ++mip) {
    // No side falls below 1. For 8 x 2 the copies are 8 x 2, 4 x 1, 2 x 1 and 1 x 1: 23 pixels, or
    // 92 bytes in Rgba8.
    bytes += static_cast<size_t>(std::max(width_ >> mip, 1)) * static_cast<size_t>(std::max(height_ >> mip, 1));
  }
  return bytes * Of(options_.format).bytes * (options_.cube ? 6 : 1);
}

uint32_t Texture::StoredAs(TextureFormat format) { return Of(format).stored; }

uint32_t Texture::kind() const { return options_.cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D; }

void Texture::Write(int x, int y, int width, int height, const void* data, int copy, int face) {
  // The bounds are those of the chosen copy: in copy 2 of a 256 x 64 texture, 64 x 16 pixels can
  // be written.
  Expect(x >= 0 && y >= 0 && copy >= 0 && copy < MipCount() && x + width <= std::max(width_ >> copy, 1) &&
             y + height <= std::max(height_ >> copy, 1),
         "Written outside of texture " + name);
  Format format = Of(options_.format);
  Device::NoteChange();
  Device::Select(*this);
  GLenum part = options_.cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + static_cast<GLenum>(face) : GL_TEXTURE_2D;
  glTexSubImage2D(part, copy, x, y, width, height, format.parts, format.kind, data);
}

void Texture::WriteFloats(std::span<const float> values) {
  Expect(options_.format == TextureFormat::Rgba16Float &&
             values.size() == static_cast<size_t>(width_) * static_cast<size_t>(height_) * 4,
         "Texture " + name + " doesn't take these floats");
  Device::NoteChange();
  Device::Select(*this);
  // The values come as 32-bit floats; the driver turns them into the halves that are stored.
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width_, height_, GL_RGBA, GL_FLOAT, values.data());
}

void Texture::Become(Texture& other) {
  Device::NoteChange();
  // Only what is on the device changes hands. Both objects keep their names and owners, and the
  // old picture goes when `other` does.
  std::swap(handle_, other.handle_);
  std::swap(width_, other.width_);
  std::swap(height_, other.height_);
  std::swap(options_, other.options_);
}

void Texture::UpdateMips() {
  if (!options_.mips) return;
  Device::Select(*this);
  glGenerateMipmap(kind());
}

Texture& Texture::White() {
  // Made at the first call, so the device is needed by then and not at the start of the program.
  static Texture& texture = Plain("White", {255, 255, 255, 255});
  return texture;
}
Texture& Texture::Black() {
  static Texture& texture = Plain("Black", {0, 0, 0, 255});
  return texture;
}
Texture& Texture::GreyCube() {
  static Texture& texture = []() -> Texture& {
    Texture& made = *new Texture(1, 1, {.cube = true});
    made.AddOwner();
    made.name = "Grey";
    for (int face = 0; face < 6; ++face) made.Write(0, 0, 1, 1, "\x80\x80\x80\xff", 0, face);
    return made;
  }();
  return texture;
}
Texture& Texture::Flat() {
  // Read as a normal, 128 of 255 is about 0 and 255 is 1: it points straight out of the surface.
  static Texture& texture = Plain("Flat", {128, 128, 255, 255});
  return texture;
}
