/*
 * Creates a texture inside Device::Share and has Finish wrap its handle in a Texture. Where Share
 * reports failure, Finish writes the kept pixels into a new texture instead, level by level.
 */
#include "engine/render/TextureUpload.h"

#include <epoxy/gl.h>

#include "engine/render/Device.h"

TextureUpload::TextureUpload(std::vector<Pixels> copies, const TextureOptions& options)
    : copies_(std::move(copies)), options_(options) {
  // The storage below is RGBA8 whatever the caller asked for, so the options must say the same.
  options_.format = TextureFormat::Rgba8;
  options_.mips = copies_.size() > 1;
  bool sent = Device::Share([this] {
    glGenTextures(1, &handle_);
    glBindTexture(GL_TEXTURE_2D, handle_);
    glTexStorage2D(GL_TEXTURE_2D, static_cast<GLsizei>(copies_.size()), GL_RGBA8, width(), height());
    for (size_t i = 0; i < copies_.size(); ++i) {
      glTexSubImage2D(GL_TEXTURE_2D, static_cast<GLint>(i), 0, 0, copies_[i].width, copies_[i].height, GL_RGBA, GL_UNSIGNED_BYTE,
                      copies_[i].rgba.data());
    }
    glBindTexture(GL_TEXTURE_2D, 0);
  });
  // Finish still needs the pixels if nothing was sent. Otherwise they alone are freed: width() and
  // height() go on reading copies_[0].
  if (!sent) return;
  for (Pixels& copy : copies_) copy.rgba = {};
}

TextureUpload::~TextureUpload() {
  if (handle_) glDeleteTextures(1, &handle_);
}

Own<Texture> TextureUpload::Finish() {
  // The exchange leaves 0 behind, so the destructor doesn't delete what the Texture now holds.
  if (handle_) return Own<Texture>(new Texture(std::exchange(handle_, 0), width(), height(), options_));
  auto texture = Make<Texture>(width(), height(), options_);
  for (size_t i = 0; i < copies_.size(); ++i) {
    texture->Write(0, 0, copies_[i].width, copies_[i].height, copies_[i].rgba.data(), static_cast<int>(i));
  }
  return texture;
}
