/*
 * Takes the storage of a cube texture on a worker, through the device's second context, and makes
 * it a render target after the wait.
 */
#include "engine/device/CubeMemory.h"

#include <epoxy/gl.h>

#include <bit>

#include "base/Workers.h"
#include "engine/device/Device.h"

namespace {
struct Taken final : Texture {
  Taken(GLuint handle, int side, const TextureOptions& options) : Texture(handle, side, side, options) {}
};
}  // namespace

Task<Own<RenderTarget>> BringCube(int side, TextureFormat format) {
  TargetOptions options;
  options.cube = options.mips = true;
  options.format = format;
  options.depth = false;
  const GLuint handle = co_await Workers::Run([side, format] {
    GLuint made = 0;
    Device::Share([&] {
      glGenTextures(1, &made);
      glBindTexture(GL_TEXTURE_CUBE_MAP, made);
      // The bit width is the number of levels down to one pixel: 256 gives 9.
      glTexStorage2D(GL_TEXTURE_CUBE_MAP, std::bit_width(static_cast<unsigned>(side)), Texture::StoredAs(format), side,
                     side);
      glBindTexture(GL_TEXTURE_CUBE_MAP, 0);
    });
    return made;
  });
  // The handle stays 0 where Share could not run the work; the target then takes its memory here.
  if (!handle) co_return Make<RenderTarget>(side, side, options);
  auto cube = Make<RenderTarget>(1, 1, options);
  const auto taken = Make<Taken>(handle, side, options);
  cube->Become(*taken);
  cube->SetFace(0);
  co_return cube;
}
