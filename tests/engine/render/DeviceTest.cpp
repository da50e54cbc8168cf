/*
 * Coloured rectangles are drawn through the device into small targets and their pixels read back,
 * to check the clip, blending, the return to an earlier target, late reading and broken shaders.
 * Painter keeps a program and a vertex stream, fills the stream anew for a rectangle and draws it
 * into the current target. TargetScope chooses that target, so it has to be open before a test
 * clears or draws.
 */
#include <gtest/gtest.h>

#include "engine/device/Device.h"
#include "engine/device/GpuProgram.h"
#include "engine/device/RenderTarget.h"
#include "engine/device/VertexStream.h"

namespace {

struct Vertex {
  float x, y;
  Color color;
};

const char* Source = R"(
VARYING vec4 tint;
uniform vec2 moved;
uniform sampler2D picture;
#ifdef VERTEX
layout(location = 0) in vec2 place;
layout(location = 1) in vec4 color;
void main() { tint = color; gl_Position = vec4(place + moved, 0, 1); }
#endif
#ifdef FRAGMENT
OUTPUT vec4 color;
void main() { color = tint * texture(picture, vec2(0.5)); }
#endif
)";

// Draws rectangles from -1 to 1, y up.
struct Painter {
  GpuProgram program = GpuProgram::FromSource("test", Source, {});
  // These fields must fit both Vertex and the shader: two floats for place at byte 0, four for
  // color at byte 8, after x and y.
  VertexStream stream{{{0, 2}, {1, 4, VertexField::Float, 8}}, sizeof(Vertex)};

  void Draw(Rect area, Color color) {
    const Vertex corners[] = {{area.x, area.y, color},
                              {area.x, area.top(), color},
                              {area.right(), area.top(), color},
                              {area.right(), area.y, color}};
    const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
    stream.Fill<Vertex>(corners, indices);
    Device::Use(program);
    // With no picture bound the shader's texture counts as white, so the tint comes out unchanged.
    // The uniform moved is never set and stays zero.
    Device::Bind(0, nullptr);
    stream.Draw();
  }
};

Color At(const Pixels& pixels, int x, int y) {
  const uint8_t* p = pixels.At(x, y);
  return {p[0] / 255.0f, p[1] / 255.0f, p[2] / 255.0f, p[3] / 255.0f};
}

void ExpectColor(const Color& found, const Color& wanted) {
  // 0.01 allows about two and a half of the 255 steps of a byte.
  EXPECT_NEAR(found.r, wanted.r, 0.01);
  EXPECT_NEAR(found.g, wanted.g, 0.01);
  EXPECT_NEAR(found.b, wanted.b, 0.01);
  EXPECT_NEAR(found.a, wanted.a, 0.01);
}

}  // namespace

TEST(Device, DrawsFromTheBottomLeftWithinTheClip) {
  Painter painter;
  // With 4 samples the target has to be resolved before it can be read; the pixels must be the
  // same.
  for (int samples : {1, 4}) {
    TargetOptions options;
    options.samples = samples;
    auto target = Make<RenderTarget>(8, 8, options);
    TargetScope scope(*target);
    Device::Clear(Color{0, 0, 0, 1});
    Device::SetState(DrawState::Flat());
    // A rectangle of 1 by 1 from (-1, -1) is the lower left quarter: pixels 0 to 3 each way.
    painter.Draw({-1, -1, 1, 1}, {1, 0, 0});
    // Leaves x 0 and 1, y 6 and 7 of the next rectangle, which would fill everything; hence (1, 7)
    // is green and (2, 7) not.
    Device::SetClip(PixelRect{0, 6, 2, 2});
    painter.Draw({-1, -1, 2, 2}, {0, 1, 0});
    Pixels pixels = Device::Read(*target);
    ExpectColor(At(pixels, 1, 1), {1, 0, 0});
    ExpectColor(At(pixels, 5, 1), {0, 0, 0});
    ExpectColor(At(pixels, 1, 7), {0, 1, 0});
    ExpectColor(At(pixels, 2, 7), {0, 0, 0});
  }
}

// A picture with transparent parts is composed in a target and shown elsewhere: colour and alpha must fit.
TEST(Device, BlendsIntoATransparentTarget) {
  Painter painter;
  auto target = Make<RenderTarget>(4, 4);
  TargetScope scope(*target);
  Device::Clear(Color{0, 0, 0, 0});
  Device::SetState(DrawState::Flat());
  painter.Draw({-1, -1, 2, 2}, {1, 0, 0, 0.5f});
  painter.Draw({-1, -1, 2, 2}, {1, 0, 0, 0.5f});
  // The first layer leaves 0.5, the second 0.5 + 0.5 * 0.5 = 0.75, in red and alpha alike.
  ExpectColor(At(Device::Read(*target), 1, 1), {0.75f, 0, 0, 0.75f});
}

TEST(Device, PutsTheTargetBefore) {
  auto outer = Make<RenderTarget>(16, 16), inner = Make<RenderTarget>(4, 4);
  TargetScope scope(*outer);
  Device::SetViewport({2, 2, 8, 8});
  { TargetScope other(*inner); }
  EXPECT_EQ(&Device::Target(), outer.Get());
  // The viewport comes back with the target, not reset to the full 16 by 16.
  EXPECT_EQ(Device::Viewport(), (PixelRect{2, 2, 8, 8}));
}

namespace {
struct ColorReader : Object {
  int answers = 0;
  Pixels pixels;
  void Answer(Pixels& read, bool good) {
    EXPECT_TRUE(good);
    // Copied, to be looked at after the answer is over.
    pixels = read;
    ++answers;
  }
};
}  // namespace

TEST(Device, ReadsLaterWhatWasThereWhenAsked) {
  ColorReader reader;
  {
    auto target = Make<RenderTarget>(2, 2);
    TargetScope scope(*target);
    Device::Clear(Color{0, 0, 1, 1});
    // Asked between two clears: the answer must be blue, although the target turns red and is gone
    // before it comes.
    Device::ReadLater(*target, {&reader, &ColorReader::Answer});
    Device::Clear(Color{1, 0, 0, 1});
  }
  // Answers come from DeliverReads, not from the request. The loop asks repeatedly because the
  // read may take a while, with a limit.
  EXPECT_EQ(reader.answers, 0);
  for (int i = 0; i < 10000 && !reader.answers; ++i) Device::DeliverReads();
  ASSERT_EQ(reader.answers, 1);
  ExpectColor(At(reader.pixels, 0, 0), {0, 0, 1});
}

TEST(Device, ABrokenShaderDrawsNothing) {
  GpuProgram program = GpuProgram::FromSource("broken", "void main() { nonsense }", {});
  EXPECT_FALSE(program);
  Painter painter;
  auto target = Make<RenderTarget>(2, 2);
  TargetScope scope(*target);
  Device::Clear(Color{0, 0, 0, 1});
  // Drawing with the failed program must leave the black ground as it was.
  painter.program = std::move(program);
  painter.Draw({-1, -1, 2, 2}, {1, 1, 1});
  ExpectColor(At(Device::Read(*target), 0, 0), {0, 0, 0});
}
