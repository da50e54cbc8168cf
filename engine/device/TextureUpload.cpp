/*
 * Sends a picture with its smaller copies to the device and hands over the finished texture. The
 * constructor packs the copies if that is wanted and sends them through Device::Share. If that
 * fails, they stay in memory, and Finish makes the texture and sends them itself. Send serves both
 * ways and relies on the right texture being bound.
 */
#include "engine/device/TextureUpload.h"

#include <epoxy/gl.h>

#include "engine/device/Device.h"

TextureUpload::TextureUpload(std::vector<Pixels> copies, const TextureOptions& options)
    : copies_(std::move(copies)), options_(options) {
  // Read once, so that the decision and the packing below agree even if another thread sets it
  // meanwhile.
  const Packing how = packing;
  bool packed =
      options.format == TextureFormat::Packed && how != Packing::None && std::min(width(), height()) >= WorthPacking;
  options_.format = packed ? TextureFormat::Packed : TextureFormat::Rgba8;
  options_.mips = copies_.size() > 1;
  for (size_t i = 0; packed && i < copies_.size(); ++i) {
    packed_.push_back(Pack(copies_[i], how));
    // Only the pixels are freed: width, height and the size of each copy are still read later.
    copies_[i].rgba = {};
  }
  bool sent = Device::Share([this] {
    glGenTextures(1, &handle_);
    glBindTexture(GL_TEXTURE_2D, handle_);
    glTexStorage2D(GL_TEXTURE_2D, static_cast<GLsizei>(copies_.size()), Texture::StoredAs(options_.format), width(),
                   height());
    for (size_t i = 0; i < copies_.size(); ++i) Send(i);
    glBindTexture(GL_TEXTURE_2D, 0);
  });
  if (!sent) return;
  for (Pixels& copy : copies_) copy.rgba = {};
  packed_.clear();
}

void TextureUpload::Send(size_t copy) const {
  const Pixels& from = copies_[copy];
  auto level = static_cast<GLint>(copy);
  if (packed_.empty())
    return glTexSubImage2D(GL_TEXTURE_2D, level, 0, 0, from.width, from.height, GL_RGBA, GL_UNSIGNED_BYTE,
                           from.rgba.data());
  const auto& blocks = packed_[copy];
  glCompressedTexSubImage2D(GL_TEXTURE_2D, level, 0, 0, from.width, from.height,
                            Texture::StoredAs(TextureFormat::Packed), static_cast<GLsizei>(blocks.size()),
                            blocks.data());
}

TextureUpload::~TextureUpload() {
  if (handle_) glDeleteTextures(1, &handle_);
}

Own<Texture> TextureUpload::Finish() {
  // The handle is set to 0 as the texture takes it over; otherwise the destructor here would
  // delete it too.
  if (handle_) return Own<Texture>(new Texture(std::exchange(handle_, 0), width(), height(), options_));
  auto texture = Make<Texture>(width(), height(), options_);
  Device::Select(*texture);
  for (size_t i = 0; i < copies_.size(); ++i) Send(i);
  return texture;
}
