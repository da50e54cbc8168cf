/*
 * Redraws the smaller copies of a target's picture, only where the picture has changed. UpdateMips
 * turns the changed parts into rectangles for each copy, sends them to the device together, then
 * draws copy after copy, each from the one before. The order matters, as a copy is averaged from
 * pixels that the previous pass has just written. Program, stream and frame are made once and
 * shared by all calls.
 */
#include "engine/device/MipParts.h"

#include <epoxy/gl.h>

#include "engine/device/GpuProgram.h"
#include "engine/device/VertexStream.h"

namespace {

// Places are in pixels of the copy. Its pixel 3 has its centre at 3.5, which is cut to 3 and
// doubled, so it averages pixels 6 and 7 of the larger one. The limit matters where a side is
// already 1 pixel: the same pixel is then read twice.
constexpr const char* Halve = R"(
uniform vec2 size;  // of the copy that is made
uniform sampler2D larger;
#ifdef VERTEX
layout(location = 0) in vec2 place;
void main() { gl_Position = vec4(place / size * 2.0 - 1.0, 0.0, 1.0); }
#endif
#ifdef FRAGMENT
OUTPUT vec4 result;
void main() {
  ivec2 at = ivec2(gl_FragCoord.xy) * 2, last = textureSize(larger, 0) - 1;
  result = 0.25 * (texelFetch(larger, min(at, last), 0) + texelFetch(larger, min(at + ivec2(1, 0), last), 0) +
                   texelFetch(larger, min(at + ivec2(0, 1), last), 0) + texelFetch(larger, min(at + 1, last), 0));
}
#endif
)";

struct Halving {
  GpuProgram program = GpuProgram::FromSource("halve", Halve, {});
  int size = program.Find("size"), larger = program.Find("larger");
  VertexStream stream{{{0, 2, VertexField::Float, 0}}, sizeof(Vector2)};
  std::vector<Vector2> corners;
  std::vector<uint32_t> indices;
  GLuint frame = 0;
  static Halving& Get() {
    static Halving& all = *new Halving;  // as long as the device lives
    return all;
  }
};

int Half(int size, int copy) { return std::max(size >> copy, 1); }

}  // namespace

void UpdateMips(RenderTarget& target, std::span<const PixelRect> changed) {
  // Each copy is a pass of its own, however small. What is seen from so far away can do without the smallest.
  constexpr int Most = 7;
  const int copies = std::min(target.MipCount(), Most);
  Halving& now = Halving::Get();
  if (changed.empty() || copies < 2 || !now.program) return;
  // The corners of all copies go to the device at once.
  now.corners.clear();
  for (int copy = 1; copy < copies; ++copy) {
    // Rounds low edges down and high edges up, so that a copy's pixel is redrawn if any part of it
    // changed. From 5 to 11 becomes 2 to 6 in copy 1 and 1 to 3 in copy 2.
    const auto bound = [&](int edge, int size, bool up) {
      return static_cast<float>(std::clamp((edge + (up ? (1 << copy) - 1 : 0)) >> copy, 0, Half(size, copy)));
    };
    for (const PixelRect& part : changed) {
      const float left = bound(part.x, target.width(), false), low = bound(part.y, target.height(), false),
                  right = bound(part.x + part.width, target.width(), true),
                  high = bound(part.y + part.height, target.height(), true);
      for (Vector2 corner : {Vector2{left, low}, {left, high}, {right, high}, {right, low}})
        now.corners.push_back(corner);
    }
  }
  // Indices are the same for any rectangles, so they are kept between calls and only added to: 12
  // of them cover 2 rectangles, and the next starts at corner 8.
  for (auto corner = static_cast<uint32_t>(now.indices.size() / 6 * 4); corner < now.corners.size(); corner += 4) {
    for (uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) now.indices.push_back(corner + i);
  }
  now.stream.Fill(std::span<const Vector2>(now.corners), std::span(now.indices).first(now.corners.size() / 4 * 6));

  TargetScope scope(target);  // puts everything back
  if (!now.frame) glGenFramebuffers(1, &now.frame);
  glBindFramebuffer(GL_FRAMEBUFFER, now.frame);
  DrawState state = DrawState::Flat();
  state.source = Factor::One;
  state.target = Factor::Zero;
  Device::SetState(state);
  Device::Use(now.program);
  Device::Bind(0, &target);
  now.program.Set(now.larger, 0);
  Device::Select(target);
  const int indices = static_cast<int>(changed.size()) * 6;
  for (int copy = 1; copy < copies; ++copy) {
    // Narrows the texture to the copy being read, which the shader then sees as level 0. Otherwise
    // the device would read and write one texture with overlapping levels, and the result would be
    // undefined.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_BASE_LEVEL, copy - 1);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, copy - 1);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.handle(), copy);
    const int width = Half(target.width(), copy), height = Half(target.height(), copy);
    Device::SetViewport({0, 0, width, height});
    now.program.Set(now.size, Vector2{static_cast<float>(width), static_cast<float>(height)});
    now.stream.Draw((copy - 1) * indices, indices);
  }
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_BASE_LEVEL, 0);
  // Sampling stops at the last copy that is kept up to date here.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, copies - 1);
  // Detached, as the shared frame outlives this call and perhaps the target.
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, 0, 0);
  Device::RestoreTarget();
  target.drawn = false;
}
