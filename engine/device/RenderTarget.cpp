/*
 * Sets up the framebuffers through which a texture is drawn into, and brings that texture up to
 * date afterwards. With one sample, drawing goes straight into the texture. With several it goes
 * into a multisampled buffer, and Resolve copies that into the texture through a second
 * framebuffer, `single_`. Whatever binds a framebuffer here ends with Device::RestoreTarget, so
 * that the device's own target is bound again.
 */
#include "engine/device/RenderTarget.h"

#include <epoxy/gl.h>

#include "base/Log.h"
#include "engine/device/Device.h"

namespace {

GLuint MakeBuffer(GLenum format, int samples, int width, int height) {
  GLuint buffer;
  glGenRenderbuffers(1, &buffer);
  glBindRenderbuffer(GL_RENDERBUFFER, buffer);
  // One sample is passed as 0, which asks for ordinary storage.
  glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? samples : 0, format, width, height);
  return buffer;
}

GLenum BufferFormat(TextureFormat format) {
  return format == TextureFormat::Rgba8 ? GL_RGBA8 : format == TextureFormat::R8 ? GL_R8 : GL_RGBA16F;
}

}  // namespace

RenderTarget::RenderTarget(int width, int height, const TargetOptions& options)
    : Texture(width, height, options),
      samples_(options.format == TextureFormat::Depth || options.cube
                   ? 1
                   : std::clamp(options.samples, 1, Device::Capabilities().samples)) {
  auto make = [](GLuint& frame) {
    glGenFramebuffers(1, &frame);
    glBindFramebuffer(GL_FRAMEBUFFER, frame);
  };
  // Only a multisampled target needs this second framebuffer: its texture can't be attached to
  // `frame_` beside buffers with several samples.
  if (samples_ > 1) {
    make(single_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, handle_, 0);
  }
  make(frame_);
  if (options.format == TextureFormat::Depth) {
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, handle_, 0);
    // There is no colour attachment here, so drawing colours is switched off for this framebuffer.
    const GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    Device::RestoreTarget();
    return;
  }
  if (samples_ > 1) {
    color_ = MakeBuffer(BufferFormat(options.format), samples_, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, color_);
  } else {
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                           options.cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X : GL_TEXTURE_2D, handle_, 0);
  }
  if (options.depth) {
    // Depth takes the same number of samples as colour; with differing numbers the framebuffer
    // would be incomplete.
    depth_ = MakeBuffer(GL_DEPTH24_STENCIL8, samples_, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, depth_);
  }
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
    Log::Error("[Device] A target of " + std::to_string(width) + " x " + std::to_string(height) +
               " can't be drawn into");
  }
  Device::RestoreTarget();
}

RenderTarget::~RenderTarget() {
  for (GLuint frame : {frame_, single_}) {
    if (frame) glDeleteFramebuffers(1, &frame);
  }
  for (GLuint buffer : {color_, depth_}) {
    if (buffer) glDeleteRenderbuffers(1, &buffer);
  }
}

void RenderTarget::SetFace(int face) {
  if (!options().cube) return;
  glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                         GL_TEXTURE_CUBE_MAP_POSITIVE_X + static_cast<GLenum>(face), handle_, 0);
  Device::RestoreTarget();
}

void RenderTarget::Resolve() {
  // The flag is cleared as it is read, so a second call does nothing until something has been
  // drawn again.
  if (!std::exchange(drawn, false)) return;
  if (samples_ > 1) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, frame_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, single_);
    // A blit is cut by the scissor as drawing is. The clip is lifted so that the whole picture is
    // copied, then put back.
    std::optional<PixelRect> clip = Device::Clip();
    Device::SetClip({});
    glBlitFramebuffer(0, 0, width(), height(), 0, 0, width(), height(), GL_COLOR_BUFFER_BIT, GL_NEAREST);
    Device::SetClip(clip);
    Device::RestoreTarget();
  }
  if (!unfinished) UpdateMips();
}
